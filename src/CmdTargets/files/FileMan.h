// CFileMan: files into the part and out of it. Whatever fails is reported here, and leaves the part as it was.
//
// PartFile.h has the part file itself and PartFormats.h the other formats; ToolMan.h has the tool library and
// RegionMan.h curves from and to files. Which file the part belongs to is the document's business.
#pragma once

#include "CmdTargets/files/PartFile.h"
#include "CmdTargets/files/PartFormats.h"

// The two choices of the Open dialog. What is not overwritten is added to.
struct Overwrite {
  bool geometry = true;    // with the stock
  bool operations = true;  // of a part file: with tools and machine

  bool All() const { return geometry && operations; }
};

// Whether all of a file has come in. If not, the user was told what is or may be missing.
enum class Completeness { Whole, Incomplete };

class CFileMan {
 public:
  explicit CFileMan(PartModel &model) : part(model) {}

  // Opens a part file, a partner's job, or any format that holds geometry.
  //
  // Units: the part takes the unit of the file if all is overwritten or the part is empty; else a file in another unit
  // is UnitsMismatch. A file that names no unit is read in the unit of new parts if all is overwritten, else in the
  // part's. A STEP file is converted to that unit. A remark says so if the part gets another unit because the file
  // names none.
  //
  // Tools: if any file but a part file gives the part another unit, and all is overwritten, the tool library for the
  // new unit (ToolMan.h) replaces the part's tools. If the tools stay, a remark says that their sizes were not
  // converted.
  //
  // Next operation: after a part file whose operations replace those of the part, it starts with the tool, the speed
  // and the feeds of the last one that mills.
  Status OpenPart(const std::string &path, Overwrite overwrite, Completeness &completeness);
  // Remarks for a part that got another unit: the sizes of its tools were not converted, and new parts are from now on
  // in this unit, too.
  void RemarkUnitsOfTools() const;
  void RemarkUnitsOfNewParts() const;
  // Writes these chunks of the part. If that fails, the old file stays as it was, and the status is WriteFailed.
  Status WritePart(const std::string &path, PartChunks chunks = kWholePart);

  // Replaces tools, machine and operations by those of a knowledge base or a part file, without regions and toolpaths.
  // ReadFailed if any of these can't be read. If the file is in another unit, a part without geometry takes that unit,
  // and a part that came from a STEP file, and has no operations yet, is converted to it. Any other part is
  // UnitsMismatch.
  Status LoadKnowledgeBase(const std::string &path);
  Status SaveKnowledgeBase(const std::string &path) { return WritePart(path, kKnowledgeBase); }

  // Makes a stock of the surfaces in a file.
  Status ReadStock(const std::string &path, Owned<StockRecord> &made);

  enum class StlForm { Ascii, Binary };
  // Asks whether several surfaces shall become one in a binary file.
  Status ExportPartStl(const std::string &path, StlForm form);
  // Writes the stock as the simulation has cut it so far.
  Status ExportSimulationStl(const std::string &path);

  // These two move what was read into the part.
  Status InstallPart(PartFileContents contents, Overwrite overwrite);
  Status InstallImport(ImportedPart imported, Overwrite overwrite);

 private:
  using Warnings = std::vector<UserText>;

  Status OpenPartFile(const std::string &path, Overwrite overwrite, Warnings &warnings);
  Status OpenGeometry(const std::string &path, Overwrite overwrite, Warnings &warnings);
  Status OpenPartnerJob(const std::string &path, Warnings &warnings);
  // The unit in which a file that names none is read.
  UnitMode UsualUnits(Overwrite overwrite) const;
  Status ReadPart(const std::string &path, PartChunks chunks, UnitMode usualUnits, PartFileContents &contents);
  Status AgreeOnUnits(std::optional<UnitMode> units, Overwrite overwrite);
  // Removes what is overwritten, and sets the part's unit. True if operations stay that have lost their stock.
  bool MakeRoom(std::optional<UnitMode> units, Overwrite overwrite);
  // Whether the toolpaths of a part file are still good in this part.
  bool HoldsInPart(const PartFileContents &contents, Overwrite overwrite) const;
  void InstallGeometry(PartFileContents &contents, Overwrite overwrite);
  void InstallMachining(PartFileContents &contents, ListMerge merge);
  void GoOnFromLastMill();
  void FitToolsToUnits(UnitMode before, Overwrite overwrite);

  PartModel &part;
};

// A request with the part's unit and tolerances.
ImportRequest part_ImportRequest(const PartModel &part, const std::string &path, ImportUse use);

// Makes the layers that a file brings, or one for each of its levels, and enters their names into its attributes.
void part_AddImportLayers(ImportedPart &imported, PartModel &part);
