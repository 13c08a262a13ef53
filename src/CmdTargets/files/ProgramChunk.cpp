/*
 * Writes the list of posted programs into a part file and reads it back. Operations are stored as
 * positions in the ring, which reading turns into the births of the operations there, so the
 * operations must be in place, in the same order, before ReadPrograms runs. WriteProgram and
 * ReadProgram must keep the same fields in the same order.
 */
#include "CmdTargets/files/ProgramChunk.h"

#include "cfiles/base/files/archive.h"

namespace {

// The largest `wholeJob` that is accepted from a file.
constexpr int kMostPosts = 1'000'000'000;

void WriteProgram(const PostedProgram &program, const OperationRing &operations, OutputFile &file) {
  archive_WriteLongText(program.path, file);
  // Both kinds of program share one layout. The flag tells whether the next text is the post or
  // the path of the other writer; an own program stores a default stamp, which reading ignores.
  const PartFileAsLeft writer = program.otherWriter.value_or(PartFileAsLeft());
  archive_WriteFlag(program.IsOwn(), file);
  archive_WriteLongText(program.IsOwn() ? program.post : writer.path, file);
  archive_WriteAll(file, writer.stamp.time, writer.stamp.size);
  archive_WriteFlag(program.isNameTyped, file);
  archive_Write<std::int32_t>(program.wholeJob, file);
  std::vector<std::int32_t> places;
  std::int32_t place = 0;
  for (const Owned<MopRecord> &op : operations) {
    // The place counts every operation, held or not: if the first and third are held, 0 and 2 are
    // written.
    if (program.Holds(*op)) places.push_back(place);
    ++place;
  }
  archive_WriteCount(std::ssize(places), file);
  for (const std::int32_t held : places) archive_Write(held, file);
}

Status ReadProgram(InputFile &file, const std::vector<ObjectId> &births, PostedProgram &program) {
  std::int32_t wholeJob = 0;
  int count = 0;
  bool isOwn = false;
  PartFileAsLeft writer;
  QX_TRY(archive_ReadLongText(program.path, file));
  QX_TRY(archive_ReadFlag(isOwn, file));
  QX_TRY(archive_ReadLongText(writer.path, file));
  QX_TRY(archive_ReadAll(file, writer.stamp.time, writer.stamp.size));
  if (isOwn) {
    program.post = std::move(writer.path);
  } else {
    program.otherWriter = std::move(writer);
  }
  QX_TRY(archive_ReadFlag(program.isNameTyped, file));
  QX_TRY(archive_Read(wholeJob, file));
  // A negative or huge number means a damaged file, so the reading ends here.
  if (wholeJob < 0 || wholeJob > kMostPosts) return Status::ReadFailed;
  program.wholeJob = wholeJob;
  QX_TRY(archive_ReadCount(count, sizeof(std::int32_t), file));
  for (std::int32_t place = 0; count > 0; --count) {
    QX_TRY(archive_Read(place, file));
    if (place >= 0 && place < std::ssize(births)) program.operations.push_back(births[place]);
  }
  return Status::Ok;
}

}  // namespace

Status WritePrograms(OutputFile &file, const PostedPrograms &posted, const OperationRing &operations) {
  archive_WriteLongText(posted.partFile, file);
  archive_WriteCount(std::ssize(posted.programs), file);
  for (const PostedProgram &program : posted.programs) WriteProgram(program, operations, file);
  return file.status();
}

Status ReadPrograms(InputFile &file, const OperationRing &operations, PostedPrograms &posted) {
  // The least that one program takes: two texts, two flags, `wholeJob` and the count of places,
  // then the stamp.
  constexpr int kFewestBytes = 6 * sizeof(std::int32_t) + sizeof(FileStamp);
  std::vector<ObjectId> births;
  for (const Owned<MopRecord> &op : operations) births.push_back(op->birth);
  int count = 0;
  QX_TRY(archive_ReadLongText(posted.partFile, file));
  QX_TRY(archive_ReadCount(count, kFewestBytes, file));
  while (count-- > 0) QX_TRY(ReadProgram(file, births, posted.programs.emplace_back()));
  return Status::Ok;
}
