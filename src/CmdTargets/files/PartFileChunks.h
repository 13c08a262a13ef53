// What the writer and the two readers of the part file share.
#pragma once

#include <functional>
#include <map>

#include "CmdTargets/files/PartFile.h"

inline constexpr std::string_view kPartFileSignature = "Quarrix Part File", kPreviewSignature = "Quarrix Bitmap File";
inline constexpr int kSignatureBytes = 32;

struct PartFileChunkHeader {
  std::int32_t tag = 0;
  std::int32_t length = 0;  // of the body; below 0: to the end of the file
};

// The tag of a chunk is its bit, but for that of the layers.
constexpr std::int32_t partfile_TagOf(PartChunks chunk) { return chunk == kChunkLayers ? 0x206 : chunk; }

// The chunks of a file, found in one pass so that they can be read in the order in which they need each other.
class ChunkReader {
 public:
  // `input` must be just behind the header of the file. Of two chunks with one tag the first counts.
  ChunkReader(InputFile &input, PartChunks asked, PartFileContents &read);

  bool IsWanted(PartChunks chunk) const { return wanted & chunk; }
  bool IsPresent(PartChunks chunk) const { return bodies.contains(partfile_TagOf(chunk)); }

  // Calls `readBody` at the body, if the chunk is wanted and present, and says whether all went well. If not, the chunk
  // is lost; in the current version also when the reader has stopped anywhere but at its end.
  bool Read(PartChunks chunk, const std::function<Status()> &readBody);

  // The same for a reader that fills `target`, which stays as it is unless all went well.
  template <class T, class Reader>
  void ReadInto(T &target, PartChunks chunk, Reader &&readBody) {
    T read{};
    if (Read(chunk, [&] { return readBody(read); })) target = std::move(read);
  }

  // `readBody` fills `operations` up to the first that it can't read. Those that are whole stay also when the chunk is
  // lost.
  void ReadOperations(const std::function<Status(OperationRing &operations)> &readBody);

  InputFile &file;

 private:
  struct Body {
    std::int64_t start = 0, end = 0;  // which may lie behind that of a file that was cut off
  };

  PartChunks wanted;
  PartFileContents &contents;
  std::map<std::int32_t, Body> bodies;
};

Status partfile_ReadUnits(InputFile &file, std::optional<UnitMode> &units);

// Reads a part file of versions 1 to 4.
void partfile_ReadOldPart(ChunkReader &chunks, UnitMode usualUnits, PartFileContents &contents);
