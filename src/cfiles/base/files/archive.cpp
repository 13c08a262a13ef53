/*
 * Builds texts, flags, counts and padding on archive_Write and archive_Read. Writers leave
 * failures to the file's own status, while readers return theirs and check each length against the
 * bytes left before they take memory for it.
 */
#include "cfiles/base/files/archive.h"

#include <algorithm>

void archive_WriteFlag(bool flag, OutputFile &file) { archive_Write<std::int32_t>(flag, file); }

Status archive_ReadFlag(bool &flag, InputFile &file) {
  std::int32_t stored = 0;
  QX_TRY(archive_Read(stored, file));
  flag = stored != 0;
  return Status::Ok;
}

void archive_WriteText(std::string_view text, int width, OutputFile &file) {
  // With width 8, ten letters are cut to 7 and one zero follows; two letters get 6 zeros.
  const std::string_view kept = text.substr(0, std::max(width - 1, 0));
  file.Write(kept);
  archive_WriteZeros(width - static_cast<int>(kept.size()), file);
}

Status archive_ReadText(std::string &text, int width, InputFile &file) {
  // Also turns away a negative width, which would become a huge string size below.
  QX_TRY(archive_CheckCount(width, 1, file));
  std::string field(width, '\0');
  QX_TRY(file.Read(field.data(), field.size()));
  text = field.c_str();
  return Status::Ok;
}

void archive_WriteLongText(std::string_view text, OutputFile &file) {
  archive_WriteCount(std::ssize(text), file);
  file.Write(text);
}

Status archive_ReadLongText(std::string &text, InputFile &file) {
  int length = 0;
  QX_TRY(archive_ReadCount(length, 1, file));
  std::string read(length, '\0');
  QX_TRY(file.Read(read.data(), read.size()));
  text = std::move(read);
  return Status::Ok;
}

void archive_WriteCount(std::int64_t count, OutputFile &file) { archive_Write(static_cast<std::int32_t>(count), file); }

Status archive_ReadCount(int &count, std::int64_t minBytesEach, InputFile &file) {
  std::int32_t stored = 0;
  QX_TRY(archive_Read(stored, file));
  QX_TRY(archive_CheckCount(stored, minBytesEach, file));
  count = stored;
  return Status::Ok;
}

Status archive_CheckCount(std::int64_t count, std::int64_t minBytesEach, const InputFile &file) {
  // Dividing can't overflow as count * minBytesEach could. With 100 bytes left and 24 each, 4
  // passes and 5 fails.
  const std::int64_t most = file.Remaining() / std::max<std::int64_t>(minBytesEach, 1);
  return count >= 0 && count <= most ? Status::Ok : Status::ReadFailed;
}

void archive_WriteZeros(int count, OutputFile &file) { file.Write(std::string(std::max(count, 0), '\0')); }

Status archive_Skip(std::int64_t count, InputFile &file) {
  // A negative count fails here, so skipping never goes backwards.
  QX_TRY(archive_CheckCount(count, 1, file));
  return file.Seek(file.Position() + count);
}
