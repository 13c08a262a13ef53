// CRegionMan: curves from files and to them, and the file that gives regions to operations. Failures are reported here.
#pragma once

#include <map>
#include <vector>

#include "CmdTargets/files/PartFormats.h"
#include "CmdTargets/part/PartModel.h"

// The curves for each operation. Both are counted from 1, the curves with the deleted ones:
//
//   [RegionAssociations]
//   1:=3, 4
//
// The words stay texts, for a word that is no number has to be named to the user. Of a number with text behind it only
// the number stays.
using RegionAssociations = std::map<std::string, std::vector<std::string>>;

// Reads such a file. ReadFailed unless it begins with "[RegionAssociations]". Of two lines for one operation the later
// one counts.
Status regions_ReadAssociations(InputFile &file, RegionAssociations &associations);

// Reads a file of curves, in the file's own unit. The curves don't go into the part. BadFileType, without a message, if
// the extension is unknown or mixes capitals and small letters.
Status regions_Read(const std::string &path, const PartModel &part, ImportedPart &imported);

class CRegionMan {
 public:
  explicit CRegionMan(PartModel &model) : part(model) {}

  // Adds the curves of a file to the part, where those that meet end to end are joined. `added` gets the new curves,
  // which the caller makes undoable.
  Status ImportCurves(const std::string &path, ObjectList &added);

  // Writes the curves on visible layers to a region file.
  Status ExportRegions(const std::string &path) const;

  // Adds the curves that a file names to the regions of its operations. NoValidData, and nothing changes, if one of
  // these curves or operations doesn't exist, or an operation uses no regions.
  Status ApplyRegionAssociations(const std::string &path);

 private:
  PartModel &part;
};
