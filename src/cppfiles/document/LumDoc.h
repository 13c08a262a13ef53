// CLumDoc: the one document. It is the part (CmdTargets/part/PartModel.h) with its managers and the file that it
// belongs to. It knows no window: what it needs of one it asks through the host table, a hint or a function of its
// setup.
//
//   CLumDoc doc({.installFolder = "/opt/quarrix/"});
//   QX_TRY(doc.OpenPath("bracket.qxp"));
//   QX_TRY(doc.postMan.RunPost(doc.GetSelectedOrAllOperations(), {}));
//   QX_TRY(doc.SaveTo("done/bracket.qxp"));
//
// Its routines and those of its managers report their own failures. ControlFile.h has the batch.
#pragma once

#include "CmdTargets/files/FileMan.h"
#include "CmdTargets/files/RegionMan.h"
#include "CmdTargets/files/ToolMan.h"
#include "CmdTargets/operations/MopMan.h"
#include "cfiles/base/files/OutputFile.h"
#include "cppfiles/document/PostMan.h"

// What the program around the document gives it. Paths are UTF-8, and those of folders end in '/'.
struct DocumentSetup {
  std::string installFolder;  // holds data/FEEDSSPEEDS and data/Posts
  SettingsStore settings;
  CutSimKind modelKind = CutSimKind::HeightMap;  // Kit once the simulation kit has started
  // The save dialog for a part file, which proposes this path and asks before overwriting; none when it is cancelled.
  std::function<std::optional<std::string>(const std::string &proposed)> askSavePath = [](auto &) {
    return std::nullopt;
  };
  // Called when a part file was opened or saved: for the recent files.
  std::function<void(const std::string &path)> notePartFile = [](auto &) {};
};

class CLumDoc : public PartModel {
 public:
  // Reads the settings, and begins with an empty part.
  explicit CLumDoc(DocumentSetup documentSetup = {});
  ~CLumDoc() override;

  // The document, for the windows; plain code is handed a reference. There must be a document.
  static CLumDoc &Get();

  CMopMan mopMan{*this};
  CFileMan fileMan{*this};
  CToolMan toolMan{*this};
  CRegionMan regionMan{*this};
  CPostMan postMan;

  // Writes the settings into the store of the setup. The document never does that by itself.
  void WriteSettings() const;

  // The path of the part file. Empty for a new part, an imported one and one that came in damaged, so that Save asks. A
  // change sends HintTitleChanged.
  const std::string &GetPath() const { return path; }
  // The path of the file that the part came from, whatever its format.
  const std::string &GetSourcePath() const { return source; }
  // The name of the file that the part came from, without folder and extension; else "Untitled".
  std::string GetTitle() const;

  // Call this before anything that would lose changes. False when the user cancels, or saving fails.
  [[nodiscard]] bool AskToSave();

  // Begins an empty part, without asking.
  void New();
  // Opens any file of PartFormats.h, without asking. After a failure all is as it was. A partner's job overwrites all.
  Status OpenPath(const std::string &file, Overwrite overwrite = {});

  // Both give Aborted, without a message, when the dialog is cancelled.
  Status Save();
  Status SaveAs();
  Status SaveTo(const std::string &file);
  // Whether another window or program has written the part's file since it was opened or saved here.
  bool WasChangedElsewhere() const;
  // The path of the part file. Without one it is that of the file that the part came from, with the extension of a part
  // file.
  std::string ProposePath() const;

  // The commands "Inch" and "Millimeter": this part and all new ones have that unit. Asks first when that deletes
  // operations. Remarks say what became of the tools, and that new parts now have another unit.
  void ChangeUnits(UnitMode mode);
  // Asks whether the operations may go, which another unit deletes. True, without a question, if there are none.
  bool MayChangeUnits() const;

 private:
  void BelongTo(const std::string &partFile, const std::string &sourceFile);
  bool MayReplace(const std::string &file) const;

  DocumentSetup environment;
  std::string path, source;
  FileStamp fileAsKnown;  // the part's file when it was opened or saved here
};
