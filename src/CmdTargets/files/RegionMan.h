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

class CRegionMan {
 public:
  explicit CRegionMan(PartModel &model) : part(model) {}

  // Into the database, where curves that meet end to end are joined; gives the new ones, which the caller makes
  // undoable. BadFileType, without a message, unless the extension is known and all in one case.
  Status ImportCurves(const std::string &path, ObjectList &added);
  // In the part's unit, and into no database: the first is the profile of a tool. A first line or arc is joined to what
  // meets it; BadFileType unless that runs from a tip up.
  Status ImportCurveList(const std::string &path, TraceList &curves) const;

  // The curves on visible layers, as a region file.
  Status ExportRegions(const std::string &path) const;

  // Adds the curves to the operations' regions. NoValidData, and nothing changes, when one of either does not exist.
  Status ApplyRegionAssociations(const std::string &path);

 private:
  Status Read(const std::string &path, ImportedPart &imported) const;

  PartModel &part;
};
