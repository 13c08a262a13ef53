// The File menu, and the other commands that only ask for a file.
#include "command/document/files.h"

#include "cfiles/base/host/remarks.h"
#include "classlib/Application.h"
#include "command/document/CPreviewFileDialog.h"
#include "cppfiles/frame/handlers.h"

namespace {

// The menu entries take consecutive ids from the first, 57616 to 57619 for four files.
constexpr int kRecentCount = 4, kFirstRecentId = 57616;
constexpr char kRecentSection[] = "Recent File List";

using Path = const std::string &;

// Indices count from 0 but the stored keys from 1, so index 0 is "File1".
QString RecentKey(int index) { return "File" + QString::number(index + 1); }
QString RecentFile(int index) { return Application::Get().profile().GetString(kRecentSection, RecentKey(index)); }
QFileInfo InfoOf(Path path) { return QFileInfo(QString::fromStdString(path)); }

// An empty path stays empty, which is the case before the first file has been chosen.
// "C:/jobs/a.qxp" gives "C:/jobs".
std::string FolderOf(Path path) { return path.empty() ? "" : InfoOf(path).absolutePath().toStdString(); }

// Preselects the format by the ending of the earlier file, then runs the dialog. The dialog comes
// from the caller, so that OnOpen can use its own kind and still read it afterwards. No value
// means that the user cancelled.
std::optional<std::string> AskLike(Path like, const QString &title, FileDialog &dialog) {
  dialog.setWindowTitle(title);
  dialog.ChooseKindOf(InfoOf(like).suffix());
  return dialog.Ask();
}

std::optional<std::string> AskToOpen(const QString &title, std::vector<FileKind> kinds, Path like) {
  FileDialog dialog(FileDialog::Open, std::move(kinds), FolderOf(like));
  return AskLike(like, title, dialog);
}

// Proposes the part's own folder and name.
std::optional<std::string> AskToWrite(const QString &title, const FileKind &kind) {
  // Only the last ending is replaced: "C:/jobs/side.1.qxp" proposes "C:/jobs/side.1.stl". The kind
  // must have at least one extension, as the first is used.
  const QFileInfo part = InfoOf(Doc().ProposePath());
  const QString proposed = part.dir().filePath(part.completeBaseName() + '.' + kind.extensions.front());
  FileDialog dialog(FileDialog::Save, {kind}, proposed.toStdString());
  dialog.setWindowTitle(title);
  return dialog.Ask();
}

FileKind StlKind() { return {tr("STL Files (*.stl)"), {"stl"}}; }
FileKind KnowledgeKind() { return {tr("Knowledge Base Files (*.qkb)"), {"qkb"}}; }
FileKind ToolLibraryKind() { return {tr("Tool Library Files (*.csv)"), {"csv"}}; }

// Gives a document without tools the usual ones: the session may have begun with a part in the other unit, for which
// there was no library. When a new drawing keeps the tools of an old job, the user hears which stay, but only the first
// time.
void ProvideTools() {
  static bool areOfOldJob = true;  // the session may have begun with one
  // The flag is exchanged on each call, before any return, so it tells what the previous document
  // was. A saved part sets it to true, the next new drawing with tools is compared and sets it to
  // false, and a further new drawing is not compared until a saved part has been opened again.
  const bool isNew = Doc().GetPath().empty(), mayDiffer = std::exchange(areOfOldJob, !isNew);
  if (!Doc().tools.empty()) {
    if (isNew && mayDiffer) Doc().toolMan.CompareWithUsualTools();
    return;
  }
  // Filling in the usual tools is no change by the user, so the modified mark is cleared after the
  // reading, not before. Otherwise an untouched document would ask to be saved.
  Doc().toolMan.ReadUsualTools();
  Doc().SetModified(false);
}

// Runs for the Open dialog, the recent files and batch jobs alike. The collector is made before
// the document is opened, so that remarks from the opening and from the tools come up together at
// the end.
void Open(Path path, Overwrite overwrite = {}) {
  // The question about saving comes only if something in the present document is to be replaced. A
  // refusal there ends the command before anything has changed.
  if ((overwrite.geometry || overwrite.operations) && !Doc().AskToSave()) return;
  const CWaitCursorGuard wait;
  const RemarkCollector heard;
  const Status status = Doc().OpenPath(path, overwrite);
  // Tools are provided only after a complete replacement. If the user kept the geometry or the
  // operations, the document goes on with the tools it has.
  if (status == Status::Ok && overwrite.All()) ProvideTools();
  remarks_Show(heard.remarks);
}

void OnNew() {
  if (!Doc().AskToSave()) return;
  Doc().New();
  ProvideTools();
}

void OnOpen() {
  // Kept for the whole session, so the next dialog begins in the same folder and with the same
  // format. A cancelled dialog leaves it as it was.
  static std::string last;
  CPreviewFileDialog dialog(FileKindsFor(ImportUse::Part), FolderOf(last));
  const std::optional<std::string> path = AskLike(last, tr("Open"), dialog);
  last = path.value_or(last);
  if (path) Open(*path, dialog.GetOverwrite());
}

void OnRunBatchJob() {
  if (const auto path = AskToOpen(tr("Run Batch Job"), {{tr("Batch Jobs (*.prj)"), {"prj"}}}, {})) Open(*path);
}

void OnExportRegions() {
  const auto path = AskToWrite(tr("Export Regions"), {tr("Region Files (*.mrg)"), {"mrg"}});
  if (path) Reported(Doc().regionMan.ExportRegions(*path));
}

void ExportPart(CFileMan::StlForm form) {
  if (const auto path = AskToWrite(tr("Export to STL"), StlKind())) Reported(Doc().fileMan.ExportPartStl(*path, form));
}

void OnExportSimulation() {
  const auto path = AskToWrite(tr("Export Simulation Model to STL"), StlKind());
  if (path) Reported(Doc().fileMan.ExportSimulationStl(*path));
}

void OnLoadKnowledgeBase() {
  const auto path = AskToOpen(tr("Load Knowledge Base"), {KnowledgeKind(), {tr("Part Files (*.qxp)"), {"qxp"}}}, {});
  // The file is chosen first, so cancelling that dialog never leads to the question about saving.
  // Without operations the question is left out.
  if (!path || (!Doc().GetOperationRing().empty() && !Doc().AskToSave())) return;
  Reported(Doc().fileMan.LoadKnowledgeBase(*path));
}

void OnSaveKnowledgeBase() {
  const auto path = AskToWrite(tr("Save Knowledge Base"), KnowledgeKind());
  if (path) Reported(Doc().fileMan.SaveKnowledgeBase(*path));
}

void OnLoadToolLibrary() {
  // The library path is remembered separately for each unit, so an inch part begins in the folder
  // of the inch library.
  const auto path =
      AskToOpen(tr("Load Tool Library"), {ToolLibraryKind()}, Doc().settings.toolLibrary[Doc().GetUnitMode()]);
  if (path) Reported(Doc().toolMan.LoadToolLibrary(*path));
}

void OnSaveToolLibrary() {
  // Checked before the dialog, so that nobody chooses a file name for an empty library.
  if (!Doc().toolMan.CheckHasTools()) return;
  const auto path = AskToWrite(tr("Save Tool Library"), ToolLibraryKind());
  if (path) Reported(Doc().toolMan.SaveToolLibrary(*path));
}

bool HasSurfaces() { return Doc().GetSurfaceCount() > 0; }

// Everything that depends on the file is a function that reads the profile when called, so the
// entry follows the list without being declared again. An empty slot hides its entry.
CommandDeclaration RecentFileCommand(int index) {
  const auto text = [index] {
    // The number becomes the shortcut key. An ampersand in the name is doubled, since a menu would
    // take a single one as a shortcut mark: "A&B.qxp" in the first slot becomes "&1 A&&B.qxp".
    return QString("&%1 %2").arg(index + 1).arg(QFileInfo(RecentFile(index)).fileName().replace('&', "&&"));
  };
  return {.id = kFirstRecentId + index,
          .name = "Recent File",
          .prompt = "Open this part",
          .shown = [index] { return !RecentFile(index).isEmpty(); },
          .text = text,
          .run = [index] { Open(RecentFile(index).toStdString()); }};
}

const Command kNew{{.id = 57600, .name = "New", .prompt = "Begin an empty part", .key = "Ctrl+N", .run = OnNew}};
const Command kOpen{
    {.id = 57601, .name = "Open", .prompt = "Open a part file or a CAD file", .key = "Ctrl+O", .run = OnOpen}};
const Command kSave{
    {.id = 57603, .name = "Save", .prompt = "Save the part", .key = "Ctrl+S", .run = [] { Reported(Doc().Save()); }}};
const Command kSaveAs{{.id = 57604, .name = "Save As", .prompt = "Save the part under another name", .run = [] {
                         Reported(Doc().SaveAs());
                       }}};
const Command kRecent1{RecentFileCommand(0)}, kRecent2{RecentFileCommand(1)}, kRecent3{RecentFileCommand(2)},
    kRecent4{RecentFileCommand(3)};

const Command kRunBatchJob{
    {.id = 34005, .name = "Run Batch Job", .prompt = "Compute the job of a project file", .run = OnRunBatchJob}};

const Command kExportRegions{{.id = 32865,
                              .name = "Export Regions",
                              .prompt = "Write the visible curves to a region file",
                              .enabled = [] { return Doc().GetCurveCount() > 0; },
                              .run = OnExportRegions}};
const Command kExportAscii{{.id = 32866,
                            .name = "Export to Ascii STL",
                            .prompt = "Write all surfaces, including those on hidden layers, to an STL text file",
                            .enabled = HasSurfaces,
                            .run = [] { ExportPart(CFileMan::StlForm::Ascii); }}};
const Command kExportBinary{{.id = 34002,
                             .name = "Export to Binary STL",
                             .prompt = "Write all surfaces, including those on hidden layers, to a binary STL file",
                             .enabled = HasSurfaces,
                             .run = [] { ExportPart(CFileMan::StlForm::Binary); }}};
const Command kExportSimulation{{.id = 32994,
                                 .name = "Export Simulation Model to STL",
                                 .prompt = "Write the stock, as cut so far, to an STL file",
                                 .enabled = [] { return Doc().GetStock() != nullptr; },
                                 .run = OnExportSimulation}};

const Command kLoadKnowledge{{.id = 34003,
                              .name = "Load Knowledge Base",
                              .prompt = "Load tools and operations from a file",
                              .run = OnLoadKnowledgeBase}};
// Either tools or operations are enough, since both go into the file.
const Command kSaveKnowledge{{.id = 34004,
                              .name = "Save Knowledge Base",
                              .prompt = "Save tools and operations for other parts",
                              .enabled = [] { return !Doc().GetOperationRing().empty() || !Doc().tools.empty(); },
                              .run = OnSaveKnowledgeBase}};
const Command kLoadTools{{.id = 32793,
                          .name = "Load Tool Library",
                          .prompt = "Add the tools of a library to the part",
                          .run = OnLoadToolLibrary}};
const Command kSaveTools{{.id = 32870,
                          .name = "Save Tool Library",
                          .prompt = "Write the part's tools to a library",
                          .run = OnSaveToolLibrary}};

}  // namespace

// Empty slots are left out, so the result may hold fewer than four paths, or none.
std::vector<std::string> RecentFiles() {
  std::vector<std::string> paths;
  for (int index = 0; index < kRecentCount; ++index) {
    if (const QString path = RecentFile(index); !path.isEmpty()) paths.push_back(path.toStdString());
  }
  return paths;
}

void AddRecentFile(const std::string &path) {
  Profile &profile = Application::Get().profile();
  // Refreshed before the list is read, because all four entries are written back below.
  profile.Refresh(kRecentSection);
  // The absolute form makes sure that one file, reached by a relative and by a full path, is found
  // as the same entry and not listed twice.
  const std::string whole = InfoOf(path).absoluteFilePath().toStdString();
  std::vector<std::string> paths = RecentFiles();
  std::erase(paths, whole);
  paths.insert(paths.begin(), whole);
  // Cuts a fifth path, or fills up with empty ones. From A, B, C, D, adding C gives C, A, B, D,
  // and adding E gives E, A, B, C. Empty strings are written too and read back as free slots.
  paths.resize(kRecentCount);
  for (int index = 0; index < kRecentCount; ++index) {
    profile.WriteString(kRecentSection, RecentKey(index), QString::fromStdString(paths[index]));
  }
  // A failure is only logged, as the work on the part does not depend on the list.
  if (profile.Save() != Status::Ok) appsup_LogWrite("Cannot store the recent files");
}

std::optional<std::string> AskPartSavePath(const std::string &proposed) {
  FileDialog dialog(FileDialog::Save, {{tr("Part Files (*.qxp)"), {"qxp"}}}, proposed);
  dialog.setWindowTitle(tr("Save As"));
  return dialog.Ask();
}

// The caller owns the last path, so each kind of import can remember its own. It changes only when
// a file was chosen.
std::optional<std::string> AskToImport(const QString &title, ImportUse use, std::string &last) {
  const std::optional<std::string> path = AskToOpen(title, FileKindsFor(use), last);
  last = path.value_or(last);
  return path;
}

// The first kind starts without extensions and gathers those of each format in the loop. An open
// dialog thus begins with everything that can be read for this use.
std::vector<FileKind> FileKindsFor(ImportUse use) {
  std::vector<FileKind> kinds{{use == ImportUse::Curves ? tr("All Curve Formats") : tr("All Part Formats"), {}}};
  for (const PartFormat *format : formats_For(use)) {
    FileKind kind{tr(std::string(format->filter).c_str()), {}};
    // The formats store their extensions with a leading dot, which the dialog does not want:
    // ".stl" becomes "stl". None of them may be empty, since substr(1) would throw.
    for (const std::string_view extension : format->extensions)
      kind.extensions << std::string(extension.substr(1)).c_str();
    kinds.front().extensions << kind.extensions;
    kinds.push_back(kind);
  }
  return kinds;
}
