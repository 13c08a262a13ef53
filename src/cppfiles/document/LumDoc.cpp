/*
 * Ties the part in memory to a file on disk. Opening geometry, saving and starting anew end in
 * BelongTo, which records the paths and a stamp of the part file; SaveTo later compares that stamp
 * with the disk before it replaces the file. New and OpenPath discard changes without a question,
 * so callers go through AskToSave first.
 */
#include "cppfiles/document/LumDoc.h"

#include <filesystem>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/text/MStr.h"

namespace {

CLumDoc *theDocument = nullptr;

std::string Absolute(const std::string &path) {
  std::error_code ignored;
  return path.empty() ? path : std::filesystem::absolute(path, ignored).string();
}

}  // namespace

// The base and postMan read documentSetup first; environment is declared after postMan, so the
// move comes last.
CLumDoc::CLumDoc(DocumentSetup documentSetup)
    : PartModel(settings_Read(documentSetup.settings), documentSetup.installFolder + "data/FEEDSSPEEDS",
                documentSetup.modelKind),
      postMan(*this, documentSetup.installFolder + "data/Posts"),
      environment(std::move(documentSetup)) {
  theDocument = this;
}

// Jobs end and the views hear of the closing while operations and managers still exist. The
// pointer is cleared only if no later document has replaced it.
CLumDoc::~CLumDoc() {
  postMan.EndJobs();
  UpdateAllViews(HintPartClosing, History::Clear);
  DeleteAllOperations();
  if (theDocument == this) theDocument = nullptr;
}

CLumDoc &CLumDoc::Get() {
  if (!theDocument) throw std::logic_error("there is no document");
  return *theDocument;
}

// The installation's own folder of posts is stored empty, so that the installation can move.
void CLumDoc::WriteSettings() const {
  Settings stored = settings;
  if (file_IsSame(stored.postFolder, environment.installFolder + "data/Posts")) stored.postFolder.clear();
  settings_Write(stored, environment.settings);
}

std::string CLumDoc::GetTitle() const {
  return source.empty() ? appsup_Text({0, "Untitled"}) : std::filesystem::path(source).stem().string();
}

std::string CLumDoc::ProposePath() const {
  if (!path.empty()) return path;
  if (source.empty()) return GetTitle() + std::string(kPartFileExtension);
  return std::filesystem::path(source).replace_extension(kPartFileExtension);
}

void CLumDoc::BelongTo(const std::string &partFile, const std::string &sourceFile) {
  std::tie(path, source) = std::pair(Absolute(partFile), Absolute(sourceFile));
  // Taken after the read or write, so that the document's own save doesn't count as a change from
  // elsewhere.
  fileAsKnown = file_StampOf(path);
  UpdateAllViews(HintTitleChanged);
}

bool CLumDoc::AskToSave() {
  if (!IsModified()) return true;
  const std::string name = path.empty() ? GetTitle() : std::filesystem::path(path).filename().string();
  const Answer answer = appsup_AskOrCancel({63002, "Save changes to %1?", {name}});
  // No lets the caller go on. Yes does so only when the save succeeds, so cancelling the save
  // dialog also gives false.
  return answer == Answer::No || (answer == Answer::Yes && Save() == Status::Ok);
}

void CLumDoc::New() {
  Clear();
  UpdateAllViews(HintNewPart);
  SetModified(false);
  BelongTo({}, {});
}

Status CLumDoc::OpenPath(const std::string &file, Overwrite overwrite) {
  if (bs_HasExtension(file, kPartnerJobExtension)) overwrite = {};
  Completeness completeness{};
  QX_TRY(fileMan.OpenPart(file, overwrite, completeness));
  const bool isPartFile = bs_HasExtension(file, kPartFileExtension);
  if (isPartFile) environment.notePartFile(Absolute(file));
  SetModified(!overwrite.All());
  if (!overwrite.geometry) return Status::Ok;
  // Only a whole part file read with its operations becomes the target of Save. If bracket.qxp is
  // opened for its geometry without the operations, path becomes empty and source names the file,
  // so Save asks for a path.
  const bool isItsOwn = isPartFile && overwrite.operations && completeness == Completeness::Whole;
  BelongTo(isItsOwn ? file : std::string(), file);
  setup.posted.NoteOpened(path);
  return Status::Ok;
}

Status CLumDoc::Save() { return path.empty() ? SaveAs() : SaveTo(path); }

Status CLumDoc::SaveAs() {
  const std::optional<std::string> chosen = environment.askSavePath(ProposePath());
  return chosen ? SaveTo(*chosen) : Status::Aborted;
}

bool CLumDoc::WasChangedElsewhere() const {
  const FileStamp now = file_StampOf(path);
  return !path.empty() && now != fileAsKnown && now != FileStamp();
}

bool CLumDoc::MayReplace(const std::string &file) const {
  if (!WasChangedElsewhere() || !file_IsSame(file, path)) return true;
  return appsup_Ask({0, "%1 was changed elsewhere since it was opened here.  Replace it?", {file}});
}

Status CLumDoc::SaveTo(const std::string &file) {
  if (!MayReplace(file)) return Status::Aborted;
  // BeginSaving changes the record before the write, so a failed write must put this copy back.
  const PostedPrograms before = setup.posted;
  setup.posted.BeginSaving(Absolute(file));
  if (const Status status = fileMan.WritePart(file); status != Status::Ok) {
    setup.posted = before;
    return status;
  }
  file_RemoveOldLeftovers(file);
  SetModified(false);
  BelongTo(file, file);
  environment.notePartFile(path);
  return Status::Ok;
}

bool CLumDoc::MayChangeUnits() const {
  const UserText question{63003, "Changing the part units deletes all machining operations.  Continue?"};
  return GetOperationRing().empty() || appsup_Ask(question);
}

void CLumDoc::ChangeUnits(UnitMode mode) {
  if (mode != GetUnitMode() && !MayChangeUnits()) return;
  // The unit for new parts and that of this part can differ. If the setting is already millimetres
  // and an inch part is changed to millimetres, isNews is false and only the tools get a remark.
  const bool isNews = std::exchange(settings.modelUnits, mode) != mode;
  if (mode != GetUnitMode()) {
    SetUnitMode(mode);
    fileMan.RemarkUnitsOfTools();
  }
  if (isNews) fileMan.RemarkUnitsOfNewParts();
}
