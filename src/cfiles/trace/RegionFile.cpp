/*
 * Writes traces as blocks of text lines and reads them back. The reader goes line by line: the
 * first line settles the format and the block keyword, and each later one opens a block, adds a
 * point to it, closes it or is passed over. A closed block moves to the caller's list unless a
 * trace with the same positions is known already. Points met outside a block are remembered,
 * because an END after them shows that a START was lost.
 */
#include "cfiles/trace/RegionFile.h"

#include <bit>
#include <unordered_set>

#include "cfiles/base/text/text.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMake.h"

namespace {

// Mixed case does not match, so such a line is handled as a point and, being no number, passed
// over.
struct Keyword {
  std::string_view upper, lower;
  bool Is(std::string_view word) const { return word == upper || word == lower; }
};

constexpr Keyword kVersion{"VERSION", "version"}, kRegion{"REGION", "region"}, kPolyline{"POLYLINE", "polyline"};
constexpr Keyword kStart{"START", "start"}, kEnd{"END", "end"};

// Takes the next run without a separator off the front of `text`, and the one separator behind it.
std::string_view TakeField(std::string_view &text, std::string_view separators) {
  // Separators in front go first, so several in a row count as one.
  text.remove_prefix(std::min(text.find_first_not_of(separators), text.size()));
  const std::string_view field = text.substr(0, text.find_first_of(separators));
  // The limit is for a field that ends the text and has no separator behind it.
  text.remove_prefix(std::min(field.size() + 1, text.size()));
  return field;
}

// What is no number fails the file: with a 0 in its place, the curve would run elsewhere.
Status ReadCoordinate(std::string_view field, double &coordinate) {
  const std::optional<double> number = text_TakeDouble(field);
  if (!number) return Status::BadFileFormat;
  coordinate = *number;
  return Status::Ok;
}

// Without its last numbers. Three that have blanks between them are no point, and passed over.
bool IsCutPoint(std::string_view x, std::string_view y) {
  return text_ParseDouble(x) && (y.empty() || text_ParseDouble(y));
}

// Traces that are told apart by their positions.
struct ByPositions {
  // Traces that compare equal must hash alike, so this looks at nothing but positions: an arc and
  // a polyline through the same points count as duplicates.
  std::size_t operator()(const Trace *trace) const {
    constexpr std::uint64_t kMixer = 0x9e3779b97f4a7c15;
    std::uint64_t hash = 0;
    for (const TracePoint &point : *trace) {
      for (int axis = 0; axis < 3; ++axis) {
        hash = std::rotl((hash ^ std::bit_cast<std::uint64_t>(point.position[axis] + 0.0)) * kMixer, 29);  // -0 is 0
      }
    }
    return hash;
  }
  bool operator()(const Trace *a, const Trace *b) const { return trace_HasSamePositions(*a, *b); }
};

// A block that lacks its START or its END fails the file: an island that is silently missing would be milled away.
class RegionReader {
 public:
  // What the list already holds counts as known, so reading the same file into it twice adds
  // nothing the second time. The set only points to the traces, which must stay alive and
  // unchanged while the reader works.
  explicit RegionReader(TraceList &target) : list(target) {
    for (const TraceListNode &node : list) known.insert(node.trace.get());
  }

  Status Read(InputFile &file, int &duplicateCount) {
    std::string_view line;
    for (bool first = true; !file.AtEnd(); first = false) {
      QX_TRY(file.ReadLine(line));
      if (line.find('\0') != line.npos) return Status::BadFileFormat;
      QX_TRY(first ? ReadFirstLine(line) : ReadLine(line));
    }
    // The end of the file must not fall within a block. A last line such as "REGION STA" is a
    // block that was cut off in its very first line, which would otherwise pass for unknown text.
    if (block || IsCutStartLine(line)) return Status::ReadFailed;
    duplicateCount = duplicates;
    return Status::Ok;
  }

 private:
  bool IsCutStartLine(std::string_view line) const {
    return !line.empty() && (std::string(blockKeyword.upper) + ' ' + std::string(kStart.upper)).starts_with(line);
  }

  Status ReadFirstLine(std::string_view line) {
    std::string_view rest = line;
    const std::string_view word = TakeField(rest, " ,");
    hasArcs = kVersion.Is(word);
    // Holds for the whole file: a first line with neither VERSION nor REGION makes the keyword
    // POLYLINE.
    blockKeyword = hasArcs || kRegion.Is(word) ? kRegion : kPolyline;
    if (!hasArcs) return ReadLine(line);
    // Compared as text, so "2" or "2.00" is refused.
    return TakeField(rest, " ") == "2.0" ? Status::Ok : Status::ReadFailed;
  }

  Status ReadLine(std::string_view line) {
    const std::string_view word = TakeField(line, " ,");
    if (!blockKeyword.Is(word)) return ReadPoint(word, line);
    const std::string_view verb = TakeField(line, " ");
    return kStart.Is(verb) ? StartBlock() : kEnd.Is(verb) ? EndBlock() : Status::Ok;
  }

  // For "5,6,0, 1" the caller has taken the 5; y is 6, z is 0, and the 1 left in `rest` marks an
  // arc's interior point if the file has a version line. "5,6" is a cut point, which fails within
  // a block and is a stray one outside. Lines that do not start with a number and have no third
  // field are passed over.
  Status ReadPoint(std::string_view x, std::string_view rest) {
    const std::string_view y = TakeField(rest, ","), z = TakeField(rest, ",");
    const bool isCut = z.empty() && IsCutPoint(x, y);
    if (z.empty() && !isCut) return Status::Ok;
    if (!block) {
      strayPoints = true;
      return Status::Ok;
    }
    if (isCut) return Status::ReadFailed;
    Vec3 position;
    QX_TRY(ReadCoordinate(x, position.x));
    QX_TRY(ReadCoordinate(y, position.y));
    QX_TRY(ReadCoordinate(z, position.z));
    trace_AppendPoint(*block, position, hasArcs && text_TakeInt(rest) == 1 ? kPointArcInterior : 0);
    return Status::Ok;
  }

  Status StartBlock() {
    // An open block with points has lost its END. An empty one is simply begun again.
    if (block && !block->empty()) return Status::ReadFailed;
    block = ring_Create<TracePoint>();
    // Stray points matter only if an END follows them; a proper START clears them.
    strayPoints = false;
    return Status::Ok;
  }

  Status EndBlock() {
    if (strayPoints) return Status::ReadFailed;
    // Leaves `block` null, so that points after this line count as stray.
    Owned<Trace> trace = std::move(block);
    if (!trace || trace->empty()) return Status::Ok;
    // The set takes the bare pointer before the list takes ownership; the trace itself stays where
    // it is. A duplicate is not kept in either and is freed on return.
    if (known.insert(trace.get()).second) {
      trace_AppendToList(std::move(trace), list);
    } else {
      ++duplicates;
    }
    return Status::Ok;
  }

  TraceList &list;
  std::unordered_set<const Trace *, ByPositions, ByPositions> known;
  Keyword blockKeyword = kPolyline;
  bool hasArcs = false;
  Owned<Trace> block;        // null between blocks
  bool strayPoints = false;  // since the last block
  int duplicates = 0;
};

// Whatever went wrong while writing is reported as a full disk; failures to open do not come
// through here.
Status AsDiskFull(Status written) { return written == Status::Ok ? Status::Ok : Status::DiskFull; }

}  // namespace

Status trace_WriteRegionFile(const std::string &path, const TraceList &list) {
  OutputFile file;
  QX_TRY(file.Open(path));
  file.Write("VERSION 2.0\n");
  for (const TraceListNode &node : list) {
    // An empty block would give no trace when read, so it is not written. An error returns before
    // Commit.
    if (node.trace && !node.trace->empty()) QX_TRY(trace_WriteRegionBlock(file, *node.trace));
  }
  return AsDiskFull(file.Commit());
}

Status trace_WriteRegionBlock(OutputFile &file, const Trace &trace) {
  file.Write("REGION START\n");
  for (const TracePoint &point : trace) {
    const Vec3 &p = point.position;
    file.Write(text_Fixed(p.x) + ',' + text_Fixed(p.y) + ',' + text_Fixed(p.z) +
               (point.IsArcInterior() ? ", 1\n" : "\n"));
  }
  file.Write("REGION END\n");
  // The writes above are not checked singly; the status tells of them all.
  return AsDiskFull(file.status());
}

Status trace_ReadRegionFile(const std::string &path, TraceList &list, int &duplicateCount) {
  InputFile file;
  QX_TRY(file.Open(path));
  return trace_ReadRegionFile(file, list, duplicateCount);
}

Status trace_ReadRegionFile(InputFile &file, TraceList &list, int &duplicateCount) {
  // A new reader for each call, so the known traces are gathered afresh from the list.
  return RegionReader(list).Read(file, duplicateCount);
}
