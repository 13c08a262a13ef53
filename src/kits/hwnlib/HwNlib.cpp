/*
 * Reads IGES and STEP files by running hwtranslate and gathering its answer. A reader first checks
 * the file itself, so that a wrong or truncated one is told apart before a process starts.
 * Translate then starts the program, and ReadAnswer takes message after message, passing the
 * entities to HwTakeEntity, until End arrives. The caller's model changes only after a complete
 * answer.
 */
#include "kits/hwnlib/HwNlib.h"

#include "cfiles/base/files/ChildProcess.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "kits/hwnlib/HwAnswer.h"

namespace {

// How much processor time the program may take without a word. A sound file takes less than a second for each megabyte.
constexpr double kPatienceSeconds = 10, kPatienceSecondsPerByte = 30e-6;

// The head is eight bytes, the kind and the length; the body is as long as the head says. The kind
// may be any number at this point, and HwTakeEntity refuses those it doesn't know.
Status ReadMessage(ChildProcess &translator, HwMessage &kind, std::string &bytes) {
  QX_TRY(translator.Read(2 * sizeof(std::int32_t), bytes));
  InputFile head(bytes);
  std::uint32_t length = 0;
  QX_TRY(archive_ReadAll(head, kind, length));
  return translator.Read(length, bytes);
}

Status ReadNumber(InputFile &message, int &number) {
  constexpr int kMost = 100'000'000;
  QX_TRY(archive_Read(number, message));
  // The number comes from another process: -5 becomes 0, and the upper bound keeps the sum in
  // ReadLosses from overflowing.
  number = std::clamp(number, 0, kMost);
  return Status::Ok;
}

Status ReadLosses(InputFile &message, HwNlibModel &model) {
  int faces = 0;
  QX_TRY(ReadNumber(message, faces));
  // Added, not assigned, since HwTakeEntity has already counted the faces that were not sound.
  model.lostFaces += faces;
  QX_TRY(ReadNumber(message, model.lostPlaces));
  return archive_ReadFlag(model.onlySolids, message);
}

Status ReadAnswer(ChildProcess &translator, double patience, HwProgressTrackerInterface *tracker, HwNlibModel &model) {
  for (;;) {
    if (appsup_CheckAbort()) return Status::Aborted;
    // Granted anew for each message, so it limits the silence between two messages and not the
    // whole run.
    translator.AllowProcessorSeconds(patience);
    HwMessage kind{};
    std::string bytes;
    QX_TRY(ReadMessage(translator, kind, bytes));
    InputFile message(std::move(bytes));
    if (kind != HwMessage::Count && kind != HwMessage::End) {
      QX_TRY(HwTakeEntity(kind, message, model));
      if (tracker) tracker->Tick();
      continue;
    }
    // The only way to Ok. An answer that breaks off before End is a failure, however many entities
    // have come.
    if (kind == HwMessage::End) return ReadLosses(message, model);
    int count = 0;
    QX_TRY(ReadNumber(message, count));
    if (tracker) tracker->StartCountdown(count);
  }
}

Status Translate(const char *format, const std::string &path, HwProgressTrackerInterface *tracker, HwNlibModel &model) {
  InputFile file;
  // Opened here for its size, and so that a file that can't be opened gives its own status and not
  // that of a failed program.
  QX_TRY(file.Open(path));
  ChildProcess translator;
  if (translator.Start({process_ProgramPath("hwtranslate"), format, path}) != Status::Ok) {
    return Status::TranslationFailed;
  }
  // Filled apart from the caller's model, which keeps its contents if the answer breaks off
  // halfway.
  HwNlibModel read;
  // A file of 10 MB gets 10 + 300 = 310 seconds.
  const Status status = ReadAnswer(translator, kPatienceSeconds + kPatienceSecondsPerByte * file.Size(), tracker, read);
  const bool isTold = status == Status::Aborted || status == Status::Interrupted;
  // Cancelling and hanging keep their status; any other failure, such as ReadFailed for a
  // malformed message, becomes LoadFailed.
  if (status != Status::Ok) return isTold ? status : Status::LoadFailed;
  model = std::move(read);
  return Status::Ok;
}

// Both ends of a STEP file may have more than their keyword: comments before the first one, a signature after the last.
constexpr std::int64_t kStepEnds = 1 << 16;

// Looks through at most 64 KB from `from`, which must not lie beyond the end of the file. A
// shorter rest is read whole.
Status FindKeyword(std::string_view keyword, std::int64_t from, InputFile &file, bool &found) {
  std::string text(std::min(kStepEnds, file.Size() - from), '\0');
  QX_TRY(file.Seek(from));
  QX_TRY(file.Read(text.data(), text.size()));
  MStr_ToUpper(text);
  found = text.find(keyword) != text.npos;
  return Status::Ok;
}

Status CheckStepIsWhole(const std::string &path) {
  InputFile file;
  QX_TRY(file.Open(path));
  if (file.Size() == 0) return Status::LoadFailed;
  bool begins = false, ends = false;
  QX_TRY(FindKeyword("ISO-10303-21", 0, file, begins));
  // For a file of 100,000 bytes the search starts at 34,464; for one below 64 KB it starts at 0.
  QX_TRY(FindKeyword("END-ISO-10303-21", std::max<std::int64_t>(file.Size() - kStepEnds, 0), file, ends));
  if (!begins) return Status::BadFileFormat;
  return ends ? Status::Ok : Status::LoadFailed;
}

void RecodeLabels(auto &entities) {
  for (HwNlibEntity &entity : entities) entity.label = text_Utf8ToCp1252(entity.label);
}

}  // namespace

Status HwNlibIgesRead(const std::string &path, HwProgressTrackerInterface *tracker, HwNlibModel &model) {
  HwIgesGlobalSection section;
  // The section itself is not used. Reading it weeds out empty paths and files that are not IGES
  // before the program is started.
  QX_TRY(HwIgesReadGlobal(path, section));
  return Translate("iges", path, tracker, model);
}

Status HwNlibStepRead(const std::string &path, HwProgressTrackerInterface *tracker, HwNlibModel &model) {
  if (path.empty()) return kHwBadPath;
  QX_TRY(CheckStepIsWhole(path));
  QX_TRY(Translate("step", path, tracker, model));
  // Labels from STEP arrive in UTF-8, while the model promises code page 1252. This must happen
  // just once, as a second pass would garble accented letters.
  RecodeLabels(model.points);
  RecodeLabels(model.curves);
  RecodeLabels(model.trimmedSurfaces);
  return Status::Ok;
}
