// CRegionMan: curves from files and to them, and the file that gives regions to operations. Failures are reported here.
#pragma once

#include <map>
#include <vector>

#include "CmdTargets/files/PartFormats.h"
#include "CmdTargets/part/PartModel.h"

// For each operation, counted from 1, its curves, counted from 1 with the deleted ones:
//
//   [RegionAssociations]
//   1:=3, 4
//
// As they are written, for what is no number has to be named to the user; but a number goes without the text behind it.
using RegionAssociations = std::map<std::string, std::vector<std::string>>;

// ReadFailed unless it begins with that word. Of two lines for one operation the later counts.
Status regions_ReadAssociations(InputFile &file, RegionAssociations &associations);

// What a file of curves holds, in its own unit, and into no database. BadFileType, without a message, unless the
// extension is known and all in one case.
Status regions_Read(const std::string &path, const PartModel &part, ImportedPart &imported);

class CRegionMan {
 public:
  explicit CRegionMan(PartModel &model) : part(model) {}

  // Into the database, where curves that meet end to end are joined; gives the new ones, which the caller makes
  // undoable.
  Status ImportCurves(const std::string &path, ObjectList &added);

  // The curves on visible layers, as a region file.
  Status ExportRegions(const std::string &path) const;

  // Adds the curves to the operations' regions. NoValidData, and nothing changes, when one of either does not exist.
  Status ApplyRegionAssociations(const std::string &path);

 private:
  PartModel &part;
};
