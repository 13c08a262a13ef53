// Breps, in both layouts. Edges and vertices are passed over: a face needs only its surface and its trims.
#include <algorithm>

#include "kits/opennurbs/shapes.h"

namespace {

constexpr std::uint32_t kFirstNewerWriter = 200206180;
// The ends of a run of four values, 3 to 6, which ReadTrim tests as a range.
enum Side { kWest = 3, kNorth = 6 };
enum class LoopKind { Outer, Inner, Other };

// A use of a curve, given by its place in Topology::curves. Without a `part` the whole curve is
// meant.
struct Trim {
  int curve = 0;
  std::optional<Interval> part;
  bool reversed = false, alongSide = false;
};

struct Loop {
  std::vector<int> trims;
  LoopKind kind = LoopKind::Other;
};

struct Face {
  std::vector<int> loops;
  int surface = 0;
  bool reversed = false;
};

// A brep as the file has it; no index is checked yet.
struct Topology {
  // Faces refer to loops, loops to trims and trims to curves by position, so an entry that can't
  // be read stays in its table as an empty one.
  std::vector<StoredCurve> curves;
  std::vector<std::optional<NlibSurface>> surfaces;
  std::vector<Trim> trims;
  std::vector<Loop> loops;
  std::vector<Face> faces;
};

std::vector<int> ReadInts(Chunk &data) {
  std::vector<int> numbers(data.Count(4));
  for (int &number : numbers) number = data.Int();
  return numbers;
}

template <class Read>
auto ReadEntries(int count, Chunk &data, Read &&read) {
  // Stops once the archive is broken, so there may be fewer entries than `count`.
  std::vector<decltype(read(data))> entries;
  while (std::ssize(entries) < count && !data.archive.broken) entries.push_back(read(data));
  return entries;
}

// The present layout.

template <class Read>
auto ReadTable(Chunk &data, Read &&read) {
  // The table is a chunk of its own, so whatever is left unread at its end doesn't shift what
  // follows in `data`.
  Chunk table = data.Wrapper();
  table.Version();
  return ReadEntries(table.Count(4), table, read);
}

StoredObject ReadEntryObject(Chunk &data) {
  // Without an object, the kind None makes ReadCurve give an empty curve, which holds the place in
  // the table.
  return data.Int() == 1 ? ReadObject(data) : StoredObject{ON_Class::None, data};
}

// A trim takes 132 bytes here. The skips must add up to that with the reads, or all later trims
// are read from the wrong place.
Trim ReadTrim(Chunk &data) {
  data.Skip(4);
  Trim trim{data.Int(), data.Range()};
  data.Skip(20);
  const int side = data.Int();
  trim.alongSide = side >= kWest && side <= kNorth;
  data.Skip(4 + 16 + 16);
  const bool newer = data.archive.version >= 3 && data.archive.writer >= kFirstNewerWriter;
  // The byte has to be read in any case, so it stands before `newer`; the other way round, &&
  // would leave it unread for older files.
  trim.reversed = data.Byte() == 1 && newer;
  data.Skip(31 + 16);
  return trim;
}

Loop ReadLoop(Chunk &data) {
  data.Skip(4);
  Loop loop{ReadInts(data)};
  const int type = data.Int();
  loop.kind = type == 1 ? LoopKind::Outer : type == 2 ? LoopKind::Inner : LoopKind::Other;
  data.Skip(4);
  return loop;
}

Face ReadFace(Chunk &data) {
  data.Skip(4);
  const Face face{ReadInts(data), data.Int(), data.Int() != 0};
  data.Skip(4);
  return face;
}

Topology ReadTopology(Chunk &data) {
  Topology topology;
  topology.curves = ReadTable(data, [](Chunk &table) { return ReadCurve(ReadEntryObject(table)); });
  // A bare call of Wrapper steps over a table that isn't used, so that the next one is met in its
  // turn.
  data.Wrapper();
  topology.surfaces = ReadTable(data, [](Chunk &table) { return ReadSurface(ReadEntryObject(table)); });
  data.Wrapper();
  data.Wrapper();
  topology.trims = ReadTable(data, ReadTrim);
  topology.loops = ReadTable(data, ReadLoop);
  topology.faces = ReadTable(data, ReadFace);
  data.Skip(48);
  return topology;
}

// The old layout, in which every trim has a curve and every face a surface, in their order.

void ReadOldLoop(Chunk &data, Topology &topology) {
  data.Skip(4);
  const int type = data.Int();
  // Here 0 and 1 are the outer and inner kinds, where the present layout has 1 and 2.
  Loop loop{.kind = type == 0 ? LoopKind::Outer : type == 1 ? LoopKind::Inner : LoopKind::Other};
  data.Skip(32);
  constexpr int kTrimBytes = 41;
  for (int left = data.Count(kTrimBytes); left > 0; --left) {
    data.Skip(kTrimBytes);
    // The trim takes the next free number, which is also that of its curve: after three trims, the
    // next is number 3 and uses curve 3. The bytes of the trim itself aren't needed.
    loop.trims.push_back(topology.trims.size());
    topology.trims.push_back({loop.trims.back()});
  }
  topology.faces.back().loops.push_back(topology.loops.size());
  topology.loops.push_back(std::move(loop));
}

Topology ReadOldTopology(Chunk &data) {
  const int faces = data.Count(64), edges = data.Count(64);
  data.Skip(4);
  const int trims = data.Count(64);
  data.Skip(52);
  Topology topology{ReadEntries(trims, data, ReadBarePolyCurve)};
  // The edges are read only to get past them, as their length isn't known beforehand.
  ReadEntries(edges, data, ReadBarePolyCurve);
  topology.surfaces = ReadEntries(faces, data, ReadBareNurbsSurface);
  for (int face = 0; face < faces; ++face) {
    data.Skip(8);
    // Comes before the loops, because ReadOldLoop adds to the last face.
    topology.faces.push_back({.surface = face, .reversed = data.Int() != 0});
    data.Skip(52);
    for (int left = data.Count(44); left > 0; --left) ReadOldLoop(data, topology);
  }
  return topology;
}

// From there to faces. Each gets its own copy of what faces share.

class FaceMaker {
 public:
  FaceMaker(const Topology &stored, ON_BinaryArchive &file) : topology(stored), archive(file) {}

  // The face, or none when a piece of it is missing or unsound.
  std::optional<ON_BrepFace> Make(const Face &face) {
    const auto *surface = ON_EntryAt(topology.surfaces, face.surface);
    if (!surface || !*surface) return std::nullopt;
    ON_BrepFace made{**surface};
    // Outer loops go first, so the made face begins with one, and a face without any is refused.
    // The copy of the surface is paid for before the loops are built.
    if (!archive.Spend(BytesOf(made)) || !AddLoops(face, LoopKind::Outer, made) || made.loops.empty() ||
        !AddLoops(face, LoopKind::Inner, made)) {
      return std::nullopt;
    }
    // A single loop that runs only along the sides cuts nothing off, so no loops stands for the
    // whole surface. IsWholeSurface uses indices unchecked, which works only here: the one loop
    // must be the outer one that AddLoops has just checked.
    if (IsWholeSurface(face)) made.loops.clear();
    if (face.reversed) TurnOver(made);
    return made;
  }

 private:
  bool AddLoops(const Face &face, LoopKind kind, ON_BrepFace &made) {
    return std::ranges::all_of(face.loops, [&](int index) {
      const Loop *loop = ON_EntryAt(topology.loops, index);
      // A loop of another kind is passed over without failing the face; an index that leads
      // nowhere fails it.
      if (!loop || loop->kind != kind) return loop != nullptr;
      ON_Curve &curve = made.loops.emplace_back();
      return !loop->trims.empty() && std::ranges::all_of(loop->trims, [&](int trim) {
        return AddTrim(ON_EntryAt(topology.trims, trim), curve);
      });
    });
  }

  bool AddTrim(const Trim *trim, ON_Curve &loop) {
    const StoredCurve *whole = trim ? ON_EntryAt(topology.curves, trim->curve) : nullptr;
    if (!whole) return false;
    // The part is cut out before the curve is reversed, as its range is that of the stored curve.
    ON_Curve curve = ExactForm(trim->part ? PartOf(*whole, *trim->part) : *whole);
    if (trim->reversed) Reverse(curve);
    const auto isSound = [](const NlibCurve &segment) { return E_curdef(segment) == Status::Ok; };
    if (curve.segments.empty() || !std::ranges::all_of(curve.segments, isSound) || !archive.Spend(BytesOf(curve)))
      return false;
    std::ranges::move(curve.segments, std::back_inserter(loop.segments));
    return true;
  }

  bool IsWholeSurface(const Face &face) const {
    const auto alongSide = [&](int trim) { return topology.trims[trim].alongSide; };
    return face.loops.size() == 1 && std::ranges::all_of(topology.loops[face.loops.front()].trims, alongSide);
  }

  const Topology &topology;
  ON_BinaryArchive &archive;
};

// Takes the chunk by value, so the caller's place in the data doesn't move. A face may have no
// mesh, so the position of a mesh doesn't tell its face.
void ReadDisplayMeshes(Chunk data, int faces, std::vector<ON_Mesh> &meshes) {
  for (int face = 0; face < faces && !data.AtEnd(); ++face) {
    if (data.Byte() == 0) continue;
    if (StoredObject object = ReadObject(data); object.kind == ON_Class::Mesh) meshes.push_back(ReadMesh(object.data));
  }
}

}  // namespace

StoredBrep ReadBrep(Chunk &data) {
  const auto [major, minor] = data.Version();
  if (major != 2 && major != 3) return {.lostFaces = 1};
  const Topology topology = major == 3 ? ReadTopology(data) : ReadOldTopology(data);
  StoredBrep stored;
  FaceMaker maker(topology, data.archive);
  for (const Face &face : topology.faces) {
    // Zeros read from a broken archive make no faces worth building, so the rest is left.
    if (data.archive.broken) break;
    std::optional<ON_BrepFace> made = maker.Make(face);
    stored.lostFaces += !made;
    if (made) stored.brep.faces.push_back(std::move(*made));
  }
  if (data.archive.keepsDisplayMeshes && minor >= 1) {
    // The present layout wraps the meshes in a chunk; in the old one they follow the faces
    // directly.
    ReadDisplayMeshes(major == 3 ? data.Wrapper() : data, topology.faces.size(), stored.displayMeshes);
  }
  return stored;
}
