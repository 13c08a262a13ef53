/*
 * Takes a selection of operations to a finished machine program and hands it to other programs.
 * RunPost first checks the operations, then settles the post and the output through the document's
 * settings, which later steps read again. A built-in post writes its file directly; with a
 * definition, CL text is written and QXPostC translates it under a PostJob. Runs that are not
 * waited for, or whose wait was cancelled, stay in `jobs` until PollJobs or EndJobs takes them
 * out. A good end stamps the operations and sets `lastProgram`, which SendToDnc passes on.
 */
#include "cppfiles/document/PostMan.h"

#include <ctime>
#include <filesystem>

#include "CmdTargets/part/refusals.h"
#include "CmdTargets/part/report.h"
#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/MopProgram.h"
#include "cfiles/toolpath/clsquery.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/document/PostChecks.h"
#include "cppfiles/document/Registry.h"
#include "cppfiles/document/TextProgram.h"
#include "ppg/ppgfile.h"

namespace {

namespace fs = std::filesystem;

constexpr std::string_view kDefinitionExtension = ".spm";

// Reading errors are not reported: a missing folder gives an empty list, and an error on the way
// ends the loop with what was found so far.
std::vector<fs::path> DefinitionsIn(const std::string &folder) {
  std::vector<fs::path> found;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator();
       entry.increment(error)) {
    if (bs_HasExtension(entry->path().string(), kDefinitionExtension)) found.push_back(entry->path());
  }
  // The order is that of the bytes, so "B" stands before "a". Both the list for the user and the
  // search in DefinitionPath go through the files in this order.
  std::ranges::sort(found, {}, [](const fs::path &path) { return path.stem().string(); });
  return found;
}

bool IsBuiltIn(const std::string &post) { return post == kAptPost || post == kDesktopMillPost; }

// Changes a name so that it stands for one file in the output folder, and for no hidden one.
std::string AsFileName(std::string name) {
  // The parameter is unsigned so that the bytes of UTF-8 letters, 0x80 and above, don't count as
  // less than a space. Where char is signed they would be negative, and each would become a dash.
  // "A/B" becomes "A-B".
  std::ranges::replace_if(
      name, [](unsigned char c) { return c == '/' || c == '\\' || c < ' ' || c == 0x7F; }, '-');
  // A leading dot would hide the file, so ".x" becomes "_.x".
  return (name.starts_with('.') ? "_" : "") + name;
}

// Asks with No as the answer to Enter, so that only a user who has read the question says Yes.
bool Confirm(const UserText &question) { return appsup_Ask(question, Preselected::No); }

// The month counts from 0 and the year from 1900 in std::tm, so month 0 is written as 1 and year
// 100 as 2000. Only the minutes are padded: 7 past 9 gives "9:07".
std::string DateText() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  return text_Format("%d/%d/%d %d:%02d", local.tm_mon + 1, local.tm_mday, local.tm_year + 1900, local.tm_hour,
                     local.tm_min);
}

// Stops at the first objection that stands, with NoToolpath as the answer whatever the objection
// was about. An attended user has read the statement within the question, so only a batch gets it
// as a message.
Status Weigh(const std::vector<PostObjection> &objections, bool attended) {
  for (const PostObjection &objection : objections) {
    if (attended ? Confirm(objection.question) : objection.isSlight) continue;
    if (!attended) appsup_ShowMessage(objection.statement);
    return Status::NoToolpath;
  }
  // Reached only when no objection stands, so a batch that is refused leaves no remarks here. With
  // a slight objection followed by a grave one, it shows the grave one and adds nothing for the
  // slight one.
  for (const PostObjection &objection : objections) {
    if (!attended) remarks_Add(objection.statement);
  }
  return Status::Ok;
}

// Births are kept in place of pointers, because an operation may be deleted while its run is still
// going on in the background.
std::vector<ObjectId> BirthsOf(const OperationSelection &operations) {
  std::vector<ObjectId> births;
  for (const MopRecord *op : operations) births.push_back(op->birth);
  return births;
}

// Whether an operation has anything to post: a motion of the tool, or a turn of the table.
bool HasMotion(const MopRecord *op) { return op->toolpath && (op->rotation || cls_FirstPositionRecord(*op->toolpath)); }

// Operations without a toolpath are let through here as long as another one has a motion. An empty
// selection fails the first test, since none_of is true for it, and so the later steps of RunPost
// may rely on a first operation.
Status CheckOperations(const OperationSelection &operations, const PartModel &part, bool attended) {
  if (std::ranges::none_of(operations, [](const MopRecord *op) { return op->toolpath != nullptr; })) {
    appsup_ShowMessage({61494, "Toolpath does not exist!  Please create toolpath first."});
    return Status::NoToolpath;
  }
  if (std::ranges::none_of(operations, HasMotion)) {
    appsup_ShowMessage(kNoMotion);
    return Status::NoToolpath;
  }
  // A toolpath needs a tool, except that of a setup operation, which may do without.
  for (const MopRecord *op : operations) {
    if (op->toolpath && !op->tool && mop_GetCategory(*op) != MopCategory::Setup) return Refuse(kNoTool);
  }
  return Weigh(post_FindObjections(operations, part.GetOperationRing()), attended);
}

// Call this once the post is chosen, and not for CL text, which carries the frame of each operation.
Status CheckZeros(const OperationSelection &operations, const PartModel &part, bool attended) {
  return Weigh(post_FindOtherZeros(operations, part.GetOperationRing(), part.machine), attended);
}

void Tell(const std::vector<Remark> &remarks, bool attended) {
  if (attended) return remarks_Show(remarks);
  for (const Remark &remark : remarks) remarks_Add(remark.text);
}

// Prefers the stock as it is now, and falls back on its stored box when the present one can't be
// had. Without a stock the geometry counts, and a part with neither gets a box whose corners are
// both the default point.
BoundingBox BoxOfProgram(const PartModel &part) {
  const StockRecord *stock = part.GetStock();
  if (!stock) return part.GetObjectCount() > 0 ? part.GetGeometryBoundingBox() : BoundingBox{{}, {}};
  BoundingBox box;
  return stock_GetCurrentBox(*stock, box) == Status::Ok ? box : stock->box;
}

// The box of the part and of the stock, as large as the stock has ever been.
BoundingBox BoxOfWorkpiece(const PartModel &part) {
  BoundingBox box = BoxOfProgram(part);
  if (part.GetStock()) box = bbox_Union(box, part.GetStock()->box);
  return part.GetObjectCount() > 0 ? bbox_Union(box, part.GetGeometryBoundingBox()) : box;
}

// Commit comes only after everything was written without an error, so a program that breaks off
// halfway is never committed. Any failure to open counts as WriteFailed, and each failure is
// reported here with the path, so callers just pass the status on.
Status WriteWhole(const std::string &path, const std::function<Status(OutputFile &)> &write) {
  const CWaitCursorGuard wait;
  OutputFile file;
  Status status = file.Open(path) == Status::Ok ? status_Guard([&] { return write(file); }) : Status::WriteFailed;
  if (status == Status::Ok) status = file.Commit();
  return status == Status::Ok ? status : report_Error(status, path);
}

// The command must have at least the program's path as its first element. Ok means that the
// program was started, and tells nothing of how it ends.
Status StartProgram(const std::vector<std::string> &command) {
  const Status status = process_StartDetached(command);
  return status == Status::Ok ? status : report_Error(status, command.front());
}

// Three of the programs are found through the registry, with an empty path when there is no entry.
// The machine configuration has a fixed place instead. Whether the file exists is left to
// FindProgram.
std::string LookForProgram(OutsideProgram program) {
  const auto registered = [](const char *key) { return CRegistry().ReadString("Programs", key).value_or(""); };
  switch (program) {
    case OutsideProgram::DncSender: return registered("DncSender");
    case OutsideProgram::GCodeEditor: return registered("GCodeEditor");
    case OutsideProgram::Verification: return registered("Verification");
    case OutsideProgram::MachineConfig: break;
  }
  return process_ProgramPath("Partners/MachineConfig");
}

}  // namespace

// Posts and paths.

std::string CPostMan::GetPostFolder() const {
  return doc.settings.postFolder.empty() ? usualFolder : doc.settings.postFolder;
}

std::vector<std::string> CPostMan::BuildPostList() const {
  std::vector posts{std::string(kAptPost), std::string(kDesktopMillPost)};
  for (const fs::path &definition : DefinitionsIn(GetPostFolder())) posts.push_back(definition.stem());
  return posts;
}

std::string CPostMan::GetUsualPost() const { return doc.IsMetric() ? "IsoMill-mm" : "IsoMill-inch"; }

std::string CPostMan::GetPost() const {
  return doc.settings.postProcessor.empty() ? GetUsualPost() : doc.settings.postProcessor;
}

// When no definition has the post's title, this still returns the path where it would be, such as
// IsoMill-mm.spm in the post folder. CheckPaths then finds no file there, and the error message
// can name it.
std::string CPostMan::DefinitionPath() const {
  for (const fs::path &definition : DefinitionsIn(GetPostFolder())) {
    if (definition.stem() == GetPost()) return definition;
  }
  return fs::path(GetPostFolder()) / (GetPost() + std::string(kDefinitionExtension));
}

std::string CPostMan::GetOutputPath() const {
  const Settings &settings = doc.settings;
  std::string extension = settings.postNameExtension;
  if (extension.empty()) extension = GetPost() == kAptPost ? kClExtension : kMachineExtension;
  // The extension may be set with or without its dot: "tap" and ".tap" both turn the name "Plate"
  // into "Plate.tap".
  const std::string name = settings.postOutputFile + (extension.starts_with('.') ? "" : ".") + extension;
  std::error_code ignored;
  return fs::absolute(fs::path(settings.outputFolder) / name, ignored);
}

// The status also tells which path is at fault: CannotOpenFile means the definition, WriteFailed
// the output folder. Built-in posts pass unchecked, and trouble with their output shows when it is
// written.
Status CPostMan::CheckPaths() const {
  if (IsBuiltIn(GetPost())) return Status::Ok;
  if (!util_FileExists(DefinitionPath())) return Status::CannotOpenFile;
  OutputFile trial;
  // Tries the place of the CL text, since that must be written beside the output before QXPostC
  // can run. The temporary PostJob only supplies the name and takes no lock, and the trial file is
  // never committed.
  return trial.Open(PostJob(GetOutputPath()).ClPath()) == Status::Ok ? Status::Ok : Status::WriteFailed;
}

bool CPostMan::IsWholeJob(const OperationSelection &operations) const {
  // Comparing the counts is enough only while the selection comes from this document's ring and
  // holds no operation twice.
  return std::ranges::distance(operations) == std::ranges::distance(doc.GetOperationRing());
}

std::string CPostMan::NameAfterPart(const OperationSelection &operations) const {
  // Needs at least one operation. For the part "Plate" and a first operation "Rough", a selection
  // of some operations gives "Plate Rough", and the whole job gives "Plate".
  const std::string part = doc.GetTitle(), first = text_Cp1252ToUtf8(operations.front()->name);
  return AsFileName(IsWholeJob(operations) || first.empty() ? part : part + ' ' + first);
}

std::string CPostMan::ProposeName(const OperationSelection &operations) const {
  const PostedProgram *last = doc.setup.posted.FindLast(GetPost(), operations, doc.GetOperationRing());
  // Only the stem is taken, because GetOutputPath adds the extension again; "Plate.nc" would
  // otherwise come out as "Plate.nc.nc".
  return last ? fs::path(last->path).stem().string() : NameAfterPart(operations);
}

std::string CPostMan::LastPathFor(const std::string &post, const OperationSelection &operations) const {
  const PostedProgram *last = doc.setup.posted.FindLast(post, operations, doc.GetOperationRing());
  // The record must be for exactly this post: one found for another post doesn't count here,
  // though ProposeName would still take its name.
  if (!last || !last->IsOwn() || last->post != post) return "";
  const fs::path path = last->path;
  std::error_code ignored;
  if (fs::is_directory(path.parent_path(), ignored)) return path;
  return fs::path(GetOutputPath()).replace_filename(path.filename());
}

bool CPostMan::MayReplace(const std::string &path, const OperationSelection &operations) const {
  // A background run may not have written its file yet, so its output counts as existing even when
  // nothing is on the disk.
  const bool isComing =
      std::ranges::any_of(jobs, [&](const Job &job) { return file_IsSame(job.run.OutputPath(), path); });
  if (!isComing && !util_FileExists(path)) return true;
  const PostedProgram *own = doc.setup.posted.FindOwn(path);
  OperationSelection others;
  if (own) others = own->OthersThan(operations, doc.GetOperationRing());
  if (!others.empty()) {
    if (!Confirm(
            {0, "%1 also holds these operations, and would lose them: %2.  Replace it?", {path, post_NamesOf(others)}}))
      return false;
  } else if (!own || !own->HoldsCutOf(operations)) {
    return Confirm({0, "%1 exists, and is not a program of these operations.  Replace it?", {path}});
  }
  // This is also reached after the user has accepted the loss of other operations, so two
  // questions may follow one another. A file that isn't a program of these operations has been
  // settled above with a single question.
  return !doc.WasChangedElsewhere() ||
         Confirm({0,
                  "The part was changed elsewhere since it was opened here, and %1 may be newer than what you post "
                  "now.  Replace it?",
                  {path}});
}

Status CPostMan::ChooseOutput(const OperationSelection &operations, const PostRequest &request) {
  // Paths that don't work bring up the sheet even when the user has switched it off, so that they
  // can be mended there.
  const bool asks = request.selectPost && (doc.settings.showPostDialog || CheckPaths() != Status::Ok);
  // The name must be set before the sheet opens, which begins with it. It stays in the settings
  // even if the sheet is cancelled.
  if (!request.keepName) doc.settings.postOutputFile = asks ? ProposeName(operations) : NameAfterPart(operations);
  if (asks) QX_TRY(request.selectPost());
  // CL text carries the frame of each operation.
  if (GetPost() != kAptPost) QX_TRY(CheckZeros(operations, doc, request.attended));
  // Checked again, because the sheet may have changed the post or the folder, or there was no
  // sheet to mend them. From here on the post and the output are settled.
  const Status status = CheckPaths();
  if (status != Status::Ok)
    return report_Error(status, status == Status::CannotOpenFile ? DefinitionPath() : GetOutputPath());
  if (const Owned<PostDefinition> definition = ReadDefinition())
    QX_TRY(Weigh(post_FindMissingLengths(operations, *definition), request.attended));
  return !request.attended || MayReplace(GetOutputPath(), operations) ? Status::Ok : Status::Aborted;
}

// The run.

Status CPostMan::RunPost(const OperationSelection &operations, const PostRequest &request) {
  QX_TRY(CheckOperations(operations, doc, request.attended));
  QX_TRY(ChooseOutput(operations, request));
  const std::string output = GetOutputPath();
  if (IsBuiltIn(GetPost())) {
    // A built-in post is noted and stamped only once its file is complete, so a failure leaves no
    // record to take back.
    QX_TRY(GetPost() == kAptPost ? WriteCl(output, operations) : WriteDesktopMill(output, operations));
    NoteProgram(output, operations);
    Stamp(output, BirthsOf(operations));
    Tell(FindRemarks(operations), request.attended);
  } else {
    QX_TRY(RunDefinition(operations, request));
  }
  // Without a viewer, or when it fails, the program is good all the same.
  if (!request.attended || !request.wait) return Status::Ok;
  if (const auto viewer = CommandToShow(output); !viewer.empty()) (void)StartProgram(viewer);
  return Status::Ok;
}

Status CPostMan::WriteCl(const std::string &path, const OperationSelection &operations, bool withToolComment) {
  const AptProgramOptions options{.partName = text_Utf8ToCp1252(doc.GetTitle()),
                                  .box = BoxOfProgram(doc),
                                  .metric = doc.IsMetric(),
                                  .optionBits = static_cast<unsigned>(doc.settings.outputLinearizedArcs),
                                  .withToolComment = withToolComment,
                                  .workpiece = BoxOfWorkpiece(doc)};
  return WriteWhole(path,
                    [&](OutputFile &file) { return mop_WriteAptProgram(file, options, doc.machine, operations); });
}

Status CPostMan::WriteDesktopMill(const std::string &path, const OperationSelection &operations) const {
  const double steps = mop_MachineStepsPerUnit(doc.IsMetric());
  return WriteWhole(path, [&](OutputFile &file) {
    return mop_WriteMachineProgram(file, steps, &doc.machine, BoxOfWorkpiece(doc), operations);
  });
}

Status CPostMan::RunDefinition(const OperationSelection &operations, const PostRequest &request) {
  // The job begins in a list of its own so that it can move into `jobs` by splice, which keeps its
  // address and the reference `job` valid. On an early return the list is destroyed, and the
  // destructor of PostJob brings the old program back.
  std::list<Job> started;
  Job &job = started.emplace_back(GetOutputPath(), BirthsOf(operations), FindRemarks(operations), request.attended);
  // An earlier job of this same document may hold the lock of the folder, and it lets go only when
  // it is destroyed. Polling while waiting finishes such jobs; without it, this wait could go on
  // until the user cancels it.
  if (const Status status = job.run.LockFolder([&] { PollJobs(); }); status != Status::Ok) {
    return appsup_ReportError(status);
  }
  QX_TRY(WriteCl(job.run.ClPath(), operations));
  if (const Status status = job.run.Start(DefinitionPath(), withListing); status != Status::Ok) {
    return report_Error(status, status == Status::CannotOpenFile ? process_ProgramPath("QXPostC") : GetOutputPath());
  }
  job.change = NoteProgram(job.run.OutputPath(), operations);
  const Status status = request.wait ? Finish(job) : Status::Ok;
  // Set only after Finish has returned, so that a later Finish by PollJobs knows that nobody wants
  // the result any more. The process itself runs on until then.
  job.cancelled = status == Status::Aborted;
  if (job.cancelled || !request.wait) jobs.splice(jobs.end(), started);
  if (status == Status::Aborted) return appsup_ReportError(status);
  if (request.wait) return status;
  doc.SetModified();
  appsup_ShowMessage({63008, "Post processing has been submitted."}, MessageIcon::Information);
  return status;
}

Owned<PostDefinition> CPostMan::ReadDefinition() const {
  Owned<PostDefinition> definition = ppg_CreateDefinition();
  // Only CannotRead counts as a failure; with any other result the definition is used.
  const bool isRead =
      !IsBuiltIn(GetPost()) && ppg_ReadDefinition(DefinitionPath(), true, *definition) != PostReadResult::CannotRead;
  return isRead ? std::move(definition) : nullptr;
}

std::vector<Remark> CPostMan::FindRemarks(const OperationSelection &operations) const {
  const Owned<PostDefinition> definition = ReadDefinition();
  return definition ? post_FindRemarks(operations, *definition, doc.IsMetric()) : post_FindRemarks(operations);
}

// Notes the program as soon as its run begins, so that a run in the background counts for the part file that began it.
PostedPrograms::Change CPostMan::NoteProgram(const std::string &path, const OperationSelection &operations) {
  PostedProgram program{
      .path = path, .post = GetPost(), .isNameTyped = doc.settings.postOutputFile != NameAfterPart(operations)};
  // Operations without a toolpath put nothing into the program, so the record doesn't list them.
  for (const MopRecord *op : operations) {
    if (op->toolpath) program.operations.push_back(op->birth);
  }
  return doc.setup.posted.Add(std::move(program), IsWholeJob(operations));
}

Status CPostMan::Finish(Job &job) {
  std::string complaint;
  const Status status = job.run.Finish(complaint);
  // A cancelled job that ends well after all keeps its record, but its operations are not stamped
  // and its remarks are not shown.
  if (status == Status::Ok && !job.cancelled) {
    Stamp(job.run.OutputPath(), job.operations);
    for (const std::string &note : job.run.Notes()) job.remarks.push_back({{0, "%1", {note}}});
    Tell(job.remarks, job.attended);
  }
  // Aborted means that the run still goes on, so its record must stay. After a real failure the
  // old program is back, and the record made at the start is withdrawn to match.
  if (status != Status::Ok && status != Status::Aborted) {
    doc.setup.posted.TakeBack(std::move(job.change));
    appsup_ShowMessage({63007, "The post-processor reported: %1", {complaint}}, MessageIcon::Error);
  }
  return status;
}

void CPostMan::Stamp(const std::string &path, const std::vector<ObjectId> &births) {
  OperationSelection stillThere = mop_SelectAll(doc.GetOperationRing());
  ring_RemoveIf([&](const MopRecord *op) { return std::ranges::count(births, op->birth) == 0; }, stillThere);
  // The path is kept even when all the operations have been deleted in the meantime, for the
  // program itself is good and can still be sent.
  doc.setup.lastProgram = path;
  doc.UpdateAllViews(HintProgramWritten);
  if (stillThere.empty()) return;
  mop_StampOutput(path, DateText(), stillThere);
  doc.UpdateAllViews(HintOperationChanged);
}

// Finishes the jobs that have ended. Each job leaves the list first, because its message box lets the program call this
// again.
void CPostMan::PollJobs() {
  // The search starts anew after each job, since the list may have changed while a message was
  // open.
  for (;;) {
    const auto job = std::ranges::find_if(jobs, [](const Job &candidate) { return candidate.run.HasEnded(); });
    if (job == jobs.end()) return;
    std::list<Job> ended;
    ended.splice(ended.end(), jobs, job);
    // The job goes back into the list because its process still has to be waited for. Returning at
    // once keeps the loop from picking the same job again and again.
    if (Finish(ended.front()) == Status::Aborted) return jobs.splice(jobs.end(), ended);
  }
}

void CPostMan::EndJobs() {
  // Emptying `jobs` first means that a PollJobs called from a message box finds nothing to finish
  // twice. Cancelled jobs are skipped and destroyed with the list after the loop, which kills
  // their processes and restores the old programs.
  for (Job &job : std::exchange(jobs, {})) {
    if (!job.cancelled) (void)Finish(job);  // it has told the user
  }
}

// Outside programs.

const std::string &CPostMan::FindProgram(OutsideProgram program) const {
  // A failed search is remembered too, as an empty path, so a program installed later is not
  // noticed by this object. The returned reference stays valid, because a map doesn't move its
  // entries when others are added.
  const auto [entry, isNew] = programs.try_emplace(program);
  if (isNew) entry->second = LookForProgram(program);
  if (isNew && !util_FileExists(entry->second)) entry->second.clear();
  return entry->second;
}

std::vector<std::string> CPostMan::CommandToShow(const std::string &path) const {
  std::string viewer = doc.settings.postViewer;
  if (viewer.empty()) viewer = FindProgram(OutsideProgram::GCodeEditor);
  return viewer.empty() ? desktop_CommandForText(path) : std::vector{viewer, path};
}

Status CPostMan::ShowOutput(const std::string &path) const {
  const std::vector<std::string> command = CommandToShow(path);
  if (!command.empty()) return StartProgram(command);
  return Refuse({0, "Choose a program for text files in Post > Set Post Options.  The desktop has none."});
}

Status CPostMan::SendToDnc() const {
  return StartProgram({FindProgram(OutsideProgram::DncSender), doc.setup.lastProgram});
}

// Neither notes nor stamps anything, so `lastProgram` and the marks on the operations stay those
// of the last real post.
Status CPostMan::PostToMcu(const OperationSelection &operations) {
  QX_TRY(CheckOperations(operations, doc, true));
  std::string folder;
  if (const Status status = tempdir_ProcessFolder(folder); status != Status::Ok) return appsup_ReportError(status);
  // Folder and name are joined without a separator, so the folder must end with one.
  const std::string path = folder + "QXMcu.acl";
  QX_TRY(WriteCl(path, operations, true));
  return StartProgram({FindProgram(OutsideProgram::Verification), path});
}

Status CPostMan::StartPostGenerator() const {
  return StartProgram({process_ProgramPath("QXPostGen"), GetPostFolder()});
}

Status CPostMan::StartMachineConfiguration() const {
  return StartProgram({FindProgram(OutsideProgram::MachineConfig)});
}
