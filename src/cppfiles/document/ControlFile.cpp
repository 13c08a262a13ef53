#include "cppfiles/document/ControlFile.h"

#include <sys/time.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <set>

#include "CmdTargets/part/refusals.h"
#include "CmdTargets/part/report.h"
#include "KVBBatchJob/paramfile.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/anytext.h"
#include "cfiles/base/util.h"
#include "cppfiles/document/LumDoc.h"

namespace {

// Set once a signal has asked the program to stop. It stays set, while every computation clears the engine's own
// request.
volatile std::sig_atomic_t stopSignalled = 0;

struct Batch {
  CLumDoc &doc;
  std::string controlFile;
  ParamStore store;
  std::string subject;  // of the step that has failed: an operation
  std::string result;   // of the step that is done: a path

  bool Has(std::string_view key) const { return store.FindText(key).has_value(); }
  bool Says(std::string_view key, std::string_view word) const {
    return MStr_EqualNoCase(store.FindText(key).value_or(""), word);
  }
  std::string Path(std::string_view key) const { return paramfile_ResolvePath(controlFile, *store.FindText(key)); }
};

// The steps. Each reports its own failure.

// The unit of the job's knowledge base. None without one, and when it can't be read, which its own step will report.
std::optional<UnitMode> UnitsOfKnowledgeBase(const Batch &batch) {
  InputFile file;
  PartFileContents contents;
  if (!batch.Has("KnowledgeBaseName") || file.Open(batch.Path("KnowledgeBaseName")) != Status::Ok) return {};
  const Status status = partfile_ReadPart(file, kChunkUnits, UnitMode::Millimetre, contents);
  return status == Status::Ok ? contents.units : std::nullopt;
}

// A STEP file comes in the unit of its operations at once: converted there and back it would lose its last digits, and
// give another program.
Status OpenPart(Batch &batch) {
  const std::string path = batch.Path("PartFileName");
  UnitMode &units = batch.doc.settings.modelUnits;
  if (formats_IsConverted(path)) units = UnitsOfKnowledgeBase(batch).value_or(units);
  return batch.doc.OpenPath(path);
}

Status LoadKnowledgeBase(Batch &batch) { return batch.doc.fileMan.LoadKnowledgeBase(batch.Path("KnowledgeBaseName")); }
Status ImportRegions(Batch &batch) {
  ObjectList added;
  return batch.doc.regionMan.ImportCurves(batch.Path("RegionsFileName"), added);
}

Status LoadTools(Batch &batch) {
  const std::string path = batch.Path("ToolLibraryName");
  ToolLibraryCounts counts;
  if (const Status status = batch.doc.toolMan.ReadToolLibrary(path, counts); status != Status::Ok) {
    return report_Error(status, path);
  }
  if (counts.faultyLines > 0) return Refuse(toolman_FaultyLinesText(counts.faultyLines));
  const bool isEmpty = counts.added + counts.duplicates == 0;
  return isEmpty ? Refuse({0, "There are no tools in %1.", {path}}) : Status::Ok;
}

Status AssociateRegions(Batch &batch) {
  return batch.doc.regionMan.ApplyRegionAssociations(batch.Path("RegionAssociationFileName"));
}

Status DeleteAssociations(Batch &batch) {
  if (batch.Has("RegionAssociationFileName")) util_RemoveFile(batch.Path("RegionAssociationFileName"));
  return Status::Ok;
}

Status GenerateAll(Batch &batch) {
  const RegenerateResult result = batch.doc.mopMan.RecomputeAll();
  if (result.failed) batch.subject = mop_NameInMessages(*result.failed);
  return result.status;
}

// Makes a folder that is missing, so that no night's work is lost for the lack of it. If that fails, the write that
// follows says so.
void MakeFolder(const std::filesystem::path &folder) {
  std::error_code ignored;
  std::filesystem::create_directories(folder, ignored);
}

// The program goes with the part that the job saves, not with the one that it begins from.
Status PostAll(Batch &batch) {
  MakeFolder(batch.doc.settings.outputFolder);
  if (batch.Has("SaveFileName")) batch.doc.setup.posted.BeginSaving(batch.Path("SaveFileName"));
  QX_TRY(batch.doc.postMan.RunPost(mop_SelectAll(batch.doc.GetOperationRing()),
                                   {.keepName = !batch.doc.settings.postOutputFile.empty()}));
  batch.result = batch.doc.setup.lastProgram;
  return Status::Ok;
}

Status Save(Batch &batch) {
  CLumDoc &doc = batch.doc;
  if (batch.Has("SaveFileName")) {
    const std::string path = batch.Path("SaveFileName");
    MakeFolder(std::filesystem::path(path).parent_path());
    return doc.SaveTo(path);
  }
  if (doc.GetPath().empty() && !batch.Has("PartFileName"))
    return Refuse({0, "The part has no file; give a SaveFileName."});
  return doc.SaveTo(doc.ProposePath());
}

enum class KeyKind { Path, YesOrNo };

struct Step {
  std::string_view key;
  KeyKind kind;
  Status (*run)(Batch &);
};

constexpr std::string_view kSaveKey = "SaveToFile", kSaveNameKey = "SaveFileName";

// A knowledge base replaces the tools, so the library comes after it; regions come after their operations.
constexpr Step kSteps[] = {{"PartFileName", KeyKind::Path, OpenPart},
                           {"KnowledgeBaseName", KeyKind::Path, LoadKnowledgeBase},
                           {"ToolLibraryName", KeyKind::Path, LoadTools},
                           {"RegionsFileName", KeyKind::Path, ImportRegions},
                           {"RegionAssociationFileName", KeyKind::Path, AssociateRegions},
                           {"RegionAssociationDelete", KeyKind::YesOrNo, DeleteAssociations},
                           {"GenerateAll", KeyKind::YesOrNo, GenerateAll},
                           {"PostAll", KeyKind::YesOrNo, PostAll},
                           {kSaveKey, KeyKind::YesOrNo, Save}};

bool IsAskedFor(const Step &step, const Batch &batch) {
  if (!batch.Has(step.key)) return step.key == kSaveKey && batch.Has(kSaveNameKey);
  return step.kind == KeyKind::Path || batch.Says(step.key, "YES");
}

// Before anything is done.

void Say(std::FILE *stream, const std::string &line) {
  std::fprintf(stream, "%s\n", line.c_str());
  std::fflush(stream);
  appsup_LogWrite(line);
}

bool TakeSetting(const Batch &batch, const std::string &key, Settings &settings) {
  const bool isPath = settings_KindOf(key) == SettingKind::Path;
  return settings_Override(key, isPath ? batch.Path(key) : anytext_ToUtf8(*batch.store.FindText(key)), settings);
}

bool IsKnown(std::string_view key) {
  return key == kSaveNameKey || std::ranges::count(kSteps, key, &Step::key) > 0 ||
         settings_KindOf(key) != SettingKind::Unknown;
}

// Key and value of a line that was passed over, such as `PostAll = YES`, `PostAll: YES`, `PostAll YES` or `PostAll`,
// which means YES. A line with more words is a note, and has neither.
std::pair<std::string_view, std::string_view> KeyAndValueOf(std::string_view line) {
  line = MStr_Trimmed(line);
  const std::string_view key = line.substr(0, line.find_first_of("=: \t"));
  const std::string_view rest = MStr_Trimmed(line.substr(key.size()));
  const bool isNote = !rest.starts_with('=') && !rest.starts_with(':') && rest.find_first_of(" \t") != rest.npos;
  if (isNote) return {};
  return {key, rest.empty() ? "YES" : rest.substr(std::min(rest.find_first_not_of("=: \t"), rest.size()))};
}

// Whether the job does so without that line.
bool DoesAnyway(const Batch &batch, std::string_view key, std::string_view value) {
  const Step *step = std::ranges::find(kSteps, key, &Step::key);
  const bool isSwitch = step != std::end(kSteps) && step->kind == KeyKind::YesOrNo;
  return isSwitch ? MStr_EqualNoCase(value, IsAskedFor(*step, batch) ? "YES" : "NO")
                  : batch.store.FindText(key) == value;
}

// False when the job would do something else with a known key that lacks its ":=". One without a value is what a script
// leaves of an empty variable.
bool CheckPassedOver(const Batch &batch, std::FILE *errors) {
  std::set<std::string_view> withoutSign, withoutValue;
  for (const std::string_view line : batch.store.passedOver) {
    const auto [key, value] = KeyAndValueOf(line);
    if (!IsKnown(key)) continue;
    if (value.empty()) {
      withoutValue.insert(key);
    } else if (line.find(":=") == line.npos && !DoesAnyway(batch, key, value)) {
      withoutSign.insert(key);
    }
  }
  for (const std::string_view key : withoutValue) Say(errors, std::string(key) + ": no value, ignored");
  for (const std::string_view key : withoutSign) Say(errors, std::string(key) + ": \":=\" is missing");
  return withoutSign.empty();
}

// False when a key lacks its ":=", a value is impossible, or nothing is asked for.
bool CheckKeys(const Batch &batch, std::FILE *errors, Settings &settings) {
  std::set<std::string> keys;
  for (const ParamSection &section : batch.store.sections) {
    for (const auto &[key, value] : section.values) keys.insert(key);
  }
  bool good = CheckPassedOver(batch, errors), anyStep = false;
  for (const std::string &key : keys) {
    const Step *step = std::ranges::find(kSteps, key, &Step::key);
    bool possible = true;
    if (step != std::end(kSteps) || key == kSaveNameKey) {
      anyStep = true;
      possible = key == kSaveNameKey || step->kind == KeyKind::Path || batch.Says(key, "YES") || batch.Says(key, "NO");
    } else if (settings_KindOf(key) != SettingKind::Unknown) {
      possible = TakeSetting(batch, key, settings);
    } else {
      Say(errors, anytext_ToUtf8(key) + ": unknown key, ignored");
    }
    if (!possible) Say(errors, key + ": impossible value: " + anytext_ToUtf8(*batch.store.FindText(key)));
    good &= possible;
  }
  if (!anyStep) Say(errors, "There is nothing to do in the control file: " + batch.controlFile);
  return good && anyStep;
}

// Whether the end of a name is an extension. "side 1.5" and "part.v2" have none.
bool IsExtension(std::string_view text) { return text.size() > 1 && text.find_first_of("0123456789 ") == text.npos; }

// The program's name may be a path, from the output folder on, and may end with an extension. Given both, `tap` and
// `part.tap`, the program has it once.
void SettleProgramName(const std::string &usualExtension, Settings &settings) {
  std::string &name = settings.postOutputFile, &extension = settings.postNameExtension;
  std::ranges::replace(name, '\\', '/');
  std::error_code ignored;
  // The path is made normal as a whole, for a name that ends with "." or ".." is a folder, as "left/" is.
  const std::filesystem::path path =
      std::filesystem::absolute(settings.outputFolder / std::filesystem::path(name), ignored).lexically_normal();
  const std::string typed = path.extension();
  settings.outputFolder = path.parent_path();
  name = path.filename();
  if (extension.empty() ? IsExtension(typed) : typed == extension || typed == '.' + extension) {
    name = path.stem();
    extension = typed;
  } else if (extension.empty() && settings.postProcessor != kAptPost) {
    extension = usualExtension;
  }
}

// The path of the part on which the job works.
std::string SourceOf(const Batch &batch) {
  return batch.Has("PartFileName") ? batch.Path("PartFileName") : batch.doc.GetSourcePath();
}

std::vector<std::string> InputsOf(const Batch &batch) {
  std::vector<std::string> inputs{batch.controlFile, SourceOf(batch)};
  for (const Step &step : kSteps) {
    if (step.kind == KeyKind::Path && batch.Has(step.key)) inputs.push_back(batch.Path(step.key));
  }
  return inputs;
}

// The path of the program that the job posts. Without a name of its own the program gets that of the part.
std::string ProgramOf(const Batch &batch) {
  const std::filesystem::path path = batch.doc.postMan.GetOutputPath();
  if (!batch.doc.settings.postOutputFile.empty()) return path;
  return path.parent_path() / (std::filesystem::path(SourceOf(batch)).stem().string() + path.filename().string());
}

std::string SavedPartOf(const Batch &batch) {
  if (batch.Has(kSaveNameKey)) return batch.Path(kSaveNameKey);
  return std::filesystem::path(SourceOf(batch)).replace_extension(kPartFileExtension);
}

// No result may replace what the job reads, nor the other result. But a part file may be saved over a part file.
bool CheckResults(const Batch &batch, std::FILE *errors) {
  const auto isAsked = [&](std::string_view key) {
    return IsAskedFor(*std::ranges::find(kSteps, key, &Step::key), batch);
  };
  std::vector<std::string> inputs = InputsOf(batch);
  const auto check = [&](std::string_view key, const std::string &result) {
    const auto same = std::ranges::find_if(inputs, [&](const std::string &path) { return file_IsSame(path, result); });
    if (same == inputs.end()) return true;
    Say(errors, std::string(key) + ": " + appsup_Text({0, "The job needs %1, and would replace it.", {*same}}));
    return false;
  };
  if (isAsked("PostAll") && !check("PostAll", ProgramOf(batch))) return false;
  if (!isAsked(kSaveKey)) return true;
  std::erase_if(inputs, [](const std::string &path) { return bs_HasExtension(path, kPartFileExtension); });
  if (isAsked("PostAll")) inputs.push_back(ProgramOf(batch));
  return check(kSaveKey, SavedPartOf(batch));
}

// While the steps run.

// Hears every message on its way to the host.
class MessageTap {
 public:
  MessageTap() {
    host_Table().showError = [this](int id, std::string_view text) {
      Note(appsup_Text({id, text}), true);
      showError(id, text);
    };
    host_Table().showMessage = [this](const UserMessage &message) {
      if (message.icon != MessageIcon::Information) Note(message.text, message.buttons == MessageButtons::Ok);
      return showMessage(message);
    };
  }
  ~MessageTap() {
    host_Table().showError = showError;
    host_Table().showMessage = showMessage;
  }

  std::string complaints;  // the warnings and errors, on one line
  std::string lastQuestion;

 private:
  void Note(std::string text, bool isComplaint) {
    std::ranges::replace(text, '\n', ' ');
    if (isComplaint) {
      complaints += (complaints.empty() ? "" : " ") + text;
    } else {
      lastQuestion = text;
    }
  }

  decltype(Host::showError) showError = host_Table().showError;
  decltype(Host::showMessage) showMessage = host_Table().showMessage;
};

// A step that had to warn has failed: nobody is there to judge whether the result will do. After a remark it is good.
bool RunStep(const Step &step, Batch &batch, const BatchConsole &console) {
  MessageTap tap;
  RemarkCollector heard;
  const Status status = stopSignalled ? Status::Aborted : status_Guard([&] { return step.run(batch); });
  const bool done = status == Status::Ok && tap.complaints.empty();
  std::string why = tap.complaints.empty() ? tap.lastQuestion : tap.complaints;
  if (why.empty()) why = report_Text(status);
  if (!batch.subject.empty()) why = batch.subject + ": " + why;
  if (!heard.remarks.empty()) Say(console.errors, remarks_Text(heard.remarks));
  const std::string result = std::exchange(batch.result, {});
  const std::string outcome = done ? "done" + (result.empty() ? "" : ": " + result) : "failed: " + why;
  Say(console.out, std::string(step.key) + ": " + outcome);
  return done;
}

class [[nodiscard]] SettingsForThisRun {
 public:
  SettingsForThisRun(const Settings &chosen, PartModel &model) : part(model), usual(model.settings) {
    part.setup.keepsZeros = true;
    Take(chosen);
  }
  ~SettingsForThisRun() {
    Take(usual);
    part.setup.keepsZeros = false;
  }

 private:
  // Their unit is that of new parts, and one that is still empty counts as new.
  void Take(const Settings &settings) {
    part.settings = settings;
    if (part.IsEmpty()) part.SetUnitMode(settings.modelUnits);
  }

  PartModel &part;
  Settings usual;
};

void OnStopSignal(int) {
  constexpr itimerval kPatience{.it_value = {.tv_usec = 900'000}};  // for work that does not poll
  if (stopSignalled) return;
  stopSignalled = 1;
  signal(SIGALRM, [](int) { _exit(static_cast<int>(BatchResult::StepFailed)); });
  setitimer(ITIMER_REAL, &kPatience, nullptr);
}

}  // namespace

BatchResult RunControlFile(const std::string &path, CLumDoc &doc, const BatchConsole &console) {
  Batch batch{doc, path};
  if (paramstore_Restore(path, batch.store) != Status::Ok) {
    Say(console.errors, appsup_Text({0, "Cannot read control file: %1", {path}}));
    return BatchResult::BadControlFile;
  }
  doc.stockMode.Leave();
  Settings chosen = doc.settings;
  chosen.outputFolder = std::filesystem::path(path).parent_path();  // not where the window has posted last
  chosen.postOutputFile.clear();
  const std::string usualExtension = std::exchange(chosen.postNameExtension, {});
  if (!CheckKeys(batch, console.errors, chosen)) return BatchResult::BadControlFile;
  SettleProgramName(usualExtension, chosen);
  const SettingsForThisRun settings(chosen, doc);
  if (!CheckResults(batch, console.errors)) return BatchResult::BadControlFile;
  for (const Step &step : kSteps) {
    if (IsAskedFor(step, batch) && !RunStep(step, batch, console)) return BatchResult::StepFailed;
  }
  return stopSignalled ? BatchResult::StepFailed : BatchResult::Done;
}

void batch_WatchSignals() {
  for (const int stop : {SIGINT, SIGTERM}) signal(stop, OnStopSignal);
  for (const int refusal : {SIGXFSZ, SIGPIPE}) signal(refusal, SIG_IGN);
  host_Table().pumpMessages = [pump = host_Table().pumpMessages] {
    if (stopSignalled) appsup_RequestAbort();
    pump();
  };
}
