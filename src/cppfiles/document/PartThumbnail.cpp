/*
 * Gets the preview by checking the part file's signature, reading its version and then looking for
 * the preview chunk, where a second signature stands before the JPEG stream.
 */
#include "cppfiles/document/PartThumbnail.h"

#include "CmdTargets/files/PartFileChunks.h"
#include "cfiles/base/files/archive.h"

namespace {

Status Expect(std::string_view signature, InputFile &file) {
  std::string text;
  QX_TRY(archive_ReadText(text, kSignatureBytes, file));
  return text == signature ? Status::Ok : Status::NotAPartFile;
}

Status Read(const std::string &path, CImageSnapshot &picture) {
  InputFile file;
  PartFileContents contents;
  QX_TRY(file.Open(path));
  QX_TRY(Expect(kPartFileSignature, file));
  QX_TRY(archive_Read(contents.version, file));
  // The result is Ok even when the JPEG in the chunk can't be loaded; the picture is then empty,
  // which is what the caller returns.
  ChunkReader(file, kChunkPreview, contents).Read(kChunkPreview, [&] {
    QX_TRY(Expect(kPreviewSignature, file));
    return picture.LoadFromFile(file, PixelFormat::Rgb, ImageType::Jpeg) ? Status::Ok : Status::NotAPartFile;
  });
  return Status::Ok;
}

}  // namespace

CImageSnapshot ReadPartThumbnail(const std::string &path) {
  CImageSnapshot picture;
  return Read(path, picture) == Status::Ok ? picture : CImageSnapshot{};
}
