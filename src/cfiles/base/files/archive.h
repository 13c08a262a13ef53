// The binary forms: little-endian numbers of fixed width, texts of fixed length, counts that are checked.
//
//   archive_WriteAll(file, version, tool.radius);      QX_TRY(archive_ReadAll(file, version, tool.radius));
//   archive_WriteCount(points.size(), file);           QX_TRY(archive_ReadCount(count, sizeof(Vec3), file));
//   return file.status();
//
// The type of a value is its width in the file. A read that finds too few bytes gives ReadFailed; a write that fails
// is remembered by the file.
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/geometry/bbox.h"

static_assert(std::endian::native == std::endian::little, "numbers are copied to and from files as they are");
static_assert(sizeof(Vec3) == 24 && sizeof(Matrix3) == 72 && sizeof(CoordFrame) == 96 && sizeof(BoundingBox) == 48);

template <class T, class... Choices>
concept OneOf = (std::same_as<T, Choices> || ...);

// Not bool, and not size_t, whose widths are no choice of ours. An enum comes back with whatever number the file holds.
template <class T>
concept ArchiveValue =
    std::is_enum_v<T> || OneOf<T, std::int8_t, std::uint8_t, std::int16_t, std::uint16_t, std::int32_t, std::uint32_t,
                               std::int64_t, float, double, Vec3, Matrix3, CoordFrame, BoundingBox>;

template <ArchiveValue T>
void archive_Write(const T &value, OutputFile &file) {
  file.Write({reinterpret_cast<const char *>(&value), sizeof value});
}

template <ArchiveValue T>
Status archive_Read(T &value, InputFile &file) {
  return file.Read(&value, sizeof value);
}

template <ArchiveValue... T>
void archive_WriteAll(OutputFile &file, const T &...values) {
  (archive_Write(values, file), ...);
}

template <ArchiveValue... T>
Status archive_ReadAll(InputFile &file, T &...values) {
  return (... && (archive_Read(values, file) == Status::Ok)) ? Status::Ok : Status::ReadFailed;
}

// A flag as an int32; any number but 0 is true.
void archive_WriteFlag(bool flag, OutputFile &file);
Status archive_ReadFlag(bool &flag, InputFile &file);

// A text in a field of `width` bytes, filled up with zeros. Writing cuts it so that one zero always follows; reading
// takes the bytes before the first zero, or all.
void archive_WriteText(std::string_view text, int width, OutputFile &file);
Status archive_ReadText(std::string &text, int width, InputFile &file);

// A text of any length behind that length. Reading changes nothing unless all is there.
void archive_WriteLongText(std::string_view text, OutputFile &file);
Status archive_ReadLongText(std::string &text, InputFile &file);

// An int32 that counts what follows. ReadFailed when it is negative, or when the rest of the file is too short for
// that many things of at least `minBytesEach`: after this the count may size an array.
void archive_WriteCount(std::int64_t count, OutputFile &file);
Status archive_ReadCount(int &count, std::int64_t minBytesEach, InputFile &file);
Status archive_CheckCount(std::int64_t count, std::int64_t minBytesEach, const InputFile &file);

// Padding and unused fields.
void archive_WriteZeros(int count, OutputFile &file);
Status archive_Skip(std::int64_t count, InputFile &file);

// Positions count from the start of the file.
inline std::int64_t archive_Tell(const InputFile &file) { return file.Position(); }
inline std::int64_t archive_Tell(const OutputFile &file) { return file.Position(); }
inline Status archive_Seek(InputFile &file, std::int64_t position) { return file.Seek(position); }
inline void archive_Seek(OutputFile &file, std::int64_t position) { file.Seek(position); }
