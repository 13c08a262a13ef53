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

  // A part file, a partner's job, or any format that holds geometry. The part takes the file's unit when all is
  // overwritten or it is empty; else another unit is UnitsMismatch. A file that names none is taken in that of new
  // parts if it replaces all, else in the part's; a STEP file is converted to it. Tools of another unit give way to the
  // library for this one (ToolMan.h) when all is overwritten. Remarks say what became of the unit by that, and of tools
  // that stay.
  //
  // A part file that brings operations also brings the choice for the next one: tool, speed and feeds of the last that
  // mills.
  Status OpenPart(const std::string &path, Overwrite overwrite, Completeness &completeness);
  // For when the part has got another unit, and for when new parts get that of this one.
  void RemarkUnitsOfTools() const;
  void RemarkUnitsOfNewParts() const;
  // The old file stays whole unless the new one is. WriteFailed.
  Status WritePart(const std::string &path, PartChunks chunks = kWholePart);

  // Replaces tools, machine and operations by those of a knowledge base or a part file, without regions and toolpaths.
  // ReadFailed when any of that is lost. A part from a STEP file that has no operations is converted to its unit; any
  // other part of another unit is UnitsMismatch.
  Status LoadKnowledgeBase(const std::string &path);
  Status SaveKnowledgeBase(const std::string &path) { return WritePart(path, kKnowledgeBase); }

  // A stock of the surfaces of a file.
  Status ReadStock(const std::string &path, Owned<StockRecord> &made);

  enum class StlForm { Ascii, Binary };
  // Asks whether several surfaces shall become one in a binary file.
  Status ExportPartStl(const std::string &path, StlForm form);
  // As it has been cut so far.
  Status ExportSimulationStl(const std::string &path);

  // What was read comes into the part.
  Status InstallPart(PartFileContents contents, Overwrite overwrite);
  Status InstallImport(ImportedPart imported, Overwrite overwrite);

 private:
  using Warnings = std::vector<UserText>;

  Status OpenPartFile(const std::string &path, Overwrite overwrite, Warnings &warnings);
  Status OpenGeometry(const std::string &path, Overwrite overwrite, Warnings &warnings);
  Status OpenPartnerJob(const std::string &path, Warnings &warnings);
  // Of a file that names none.
  UnitMode UsualUnits(Overwrite overwrite) const;
  Status ReadPart(const std::string &path, PartChunks chunks, UnitMode usualUnits, PartFileContents &contents);
  Status AgreeOnUnits(std::optional<UnitMode> units, Overwrite overwrite);
  // Whether operations stay that have lost the stock by it.
  bool MakeRoom(std::optional<UnitMode> units, Overwrite overwrite);
  // Whether the toolpaths of a file are as good here as there.
  bool HoldsInPart(const PartFileContents &contents, Overwrite overwrite) const;
  void InstallGeometry(PartFileContents &contents, Overwrite overwrite);
  void InstallMachining(PartFileContents &contents, ListMerge merge);
  void GoOnFromLastMill();
  void FitToolsToUnits(UnitMode before, Overwrite overwrite);

  PartModel &part;
};

// With the part's unit and tolerances.
ImportRequest part_ImportRequest(const PartModel &part, const std::string &path, ImportUse use);

// Makes the layers that a file brings, or one for each of its levels, and enters their names into its attributes.
void part_AddImportLayers(ImportedPart &imported, PartModel &part);
