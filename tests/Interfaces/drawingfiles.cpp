/*
 * Turns a drawing description into the bytes of a DXF or DWG file. The DXF side appends code and
 * value lines to one string in file order. The DWG side packs each object into bits, notes its
 * offset under its handle, and at the end adds the map of handles to offsets and fills in the
 * header that points to it. Both hand an entity's shape to an overloaded Put, with a generic one
 * for shapes that have no overload. In the DWG the tables must come before the entities, which
 * look up their layer's handle.
 */
#include "Interfaces/drawingfiles.h"

#include <bit>
#include <map>

#include "cfiles/base/text/text.h"
#include "kits/drawing/Placement.h"
#include "kits/drawing/dwg/sections.h"

namespace {

// DXF takes the angles of arcs, inserts and texts in degrees, while the DWG side writes the
// radians as they are.
constexpr double kDegrees = 180 / std::numbers::pi;

// As a program writes it whose letters have another width: aligned at its top.
struct AlignedText {
  // With a share of 0 both points are the position. Otherwise point is the one that counts and
  // start lies far off, so that a reader which places the text by start misses it widely. With
  // height 2 and share 0.5, start moves by -9 * 2 * 0.5 = -9 along the text, point by 2 across it,
  // and horizontal becomes 1.
  explicit AlignedText(const OdDbText &text) : start(text.position), point(text.position) {
    if (text.shareBefore == 0) return;
    horizontal = 2 * text.shareBefore;
    vertical = 3;
    start = OdTurnedAt(start, text.rotation)({-9 * text.height * text.shareBefore});
    point = OdTurnedAt(point, text.rotation)({0, text.height});
  }

  // The DWG writer unpacks these four by position, so their order counts.
  Vec3 start, point;
  int horizontal = 0, vertical = 0;
};

class DxfWriter {
 public:
  std::string File(const OdDbDatabase &drawing) {
    // A drawing without a unit gets no header section at all, which differs from one in inches.
    if (drawing.metric)
      Groups({"0 SECTION", "2 HEADER", "9 $MEASUREMENT", *drawing.metric ? "70 1" : "70 0", "0 ENDSEC"});
    Groups({"0 SECTION", "2 TABLES", "0 TABLE", "2 LAYER"});
    for (const OdDbLayerTableRecord &layer : drawing.layers) Groups({"0 LAYER", "2 " + layer.name, "62 1"});
    Groups({"0 ENDTAB", "0 ENDSEC", "0 SECTION", "2 BLOCKS"});
    for (std::size_t i = 0; i < drawing.blocks.size(); ++i) {
      Groups({"0 BLOCK", "2 B" + std::to_string(i)});
      Point(10, drawing.blocks[i].basePoint);
      Entities(drawing.blocks[i]);
      Groups({"0 ENDBLK"});
    }
    Groups({"0 ENDSEC", "0 SECTION", "2 ENTITIES"});
    Entities(drawing.modelSpace, drawing.showsOnLayout);
    Groups({"0 ENDSEC", "0 EOF"});
    // The member is moved out, so one writer serves for one file.
    return std::move(text);
  }

  void Groups(const std::vector<std::string> &groups) {
    // Only the first blank is replaced, so a layer name may hold blanks of its own. A group
    // without any blank makes replace throw.
    for (std::string group : groups) text += group.replace(group.find(' '), 1, "\n") + "\n";
  }

  std::string text;

 private:
  // 17 digits are enough to get the same double back.
  void Number(int code, double value) { text += text_Format("%d\n%.17g\n", code, value); }

  void Point(int code, const Vec3 &point) {
    Number(code, point.x);
    Number(code + 10, point.y);
    Number(code + 20, point.z);
  }

  void Entities(const OdDbBlockTableRecord &block, bool onLayout = false) {
    for (const OdDbEntity &entity : block.entities) {
      // Put has to come first: its group 0 opens the entity to which the layer, the visibility and
      // the space below then belong.
      std::visit([this](const auto &shape) { Put(shape); }, entity.shape);
      Groups({"8 " + entity.layer, entity.layer == kUnseenLayer ? "60 1" : "60 0", onLayout ? "67 1" : "67 0"});
    }
  }

  // Taken by the shapes without an overload of their own, as a plain function wins over a
  // template.
  void Put(const auto &) { Groups({"0 HATCH"}); }

  void Put(const OdDbLine &line) {
    Groups({"0 LINE"});
    Point(10, line.start);
    Point(11, line.end);
  }

  void Put(const OdDbArc &arc) {
    Groups({"0 ARC"});
    Point(10, arc.circle.centre);
    Number(40, arc.circle.radius);
    Point(210, arc.circle.normal);
    Number(50, arc.startAngle * kDegrees);
    Number(51, arc.endAngle * kDegrees);
  }

  void Put(const OdDbPolyline &polyline) {
    Groups({"0 LWPOLYLINE", polyline.closed ? "70 1" : "70 0"});
    Number(38, polyline.elevation);
    for (const auto &[x, y, bulge] : polyline.vertices) {
      Number(10, x);
      Number(20, y);
      // A bulge belongs to the vertex written just before it; for a straight side the group is
      // left out.
      if (bulge != 0) Number(42, bulge);
    }
    Point(210, polyline.normal);
  }

  void Put(const OdDbEllipse &ellipse) {
    Groups({"0 ELLIPSE"});
    Point(10, ellipse.centre);
    Point(11, ellipse.majorAxis);
    Point(210, ellipse.normal);
    Number(40, ellipse.ratio);
    // These parameters stay in radians, unlike the angles of an arc.
    Number(41, ellipse.startParameter);
    Number(42, ellipse.endParameter);
  }

  void Put(const OdDbSpline &spline) {
    Groups({"0 SPLINE"});
    // No degree is written. It follows from the counts: 8 knots and 4 control points give 8 - 4 -
    // 1 = 3.
    for (const double knot : spline.knots) Number(40, knot);
    for (const Vec3 &point : spline.controlPoints) Point(10, point);
  }

  void Put(const OdDbFace &face) {
    Groups({"0 3DFACE"});
    for (int i = 0; i < 4; ++i) Point(10 + i, face.corners[i]);
  }

  void Put(const OdDbBlockReference &insert) {
    // The block itself is written with a capital B, so the reader must match names without regard
    // to case.
    Groups({"0 INSERT", "2 b" + std::to_string(insert.block)});
    Point(10, insert.position);
    const std::map<int, double> numbers{
        {41, insert.scale.x}, {42, insert.scale.y}, {43, insert.scale.z},       {50, insert.rotation * kDegrees},
        {70, insert.columns}, {71, insert.rows},    {44, insert.columnSpacing}, {45, insert.rowSpacing}};
    for (const auto &[code, value] : numbers) Number(code, value);
    Point(210, insert.normal);
  }

  void Put(const OdDbText &line) {
    const AlignedText aligned(line);
    Groups({"0 TEXT", "1 " + line.text});
    Groups({"72 " + std::to_string(aligned.horizontal), "73 " + std::to_string(aligned.vertical)});
    Point(10, aligned.start);
    Point(11, aligned.point);
    Number(40, line.height);
    Number(50, line.rotation * kDegrees);
    Point(210, line.normal);
  }
};

// Each number in the longest of its forms.
struct BitWriter {
  std::vector<bool> bits;

  // Highest bit first: Few(4, 5) appends 0, 1, 0, 1.
  BitWriter &Few(int count, unsigned value) {
    while (count-- > 0) bits.push_back(value >> count & 1);
    return *this;
  }
  BitWriter &Raw(int bytes, std::uint64_t value) {
    // Lowest byte first, so 30 in two bytes is 1E 00. The mask also keeps a negative char to its
    // one byte. Nothing here needs to start at a byte boundary.
    for (int i = 0; i < bytes; ++i) Few(8, value >> 8 * i & 0xFF);
    return *this;
  }
  // In front of these, two bits tell the form: 00 says that the full value follows, but for DD it
  // is 11.
  BitWriter &BS(int value) { return Few(2, 0).Raw(2, value); }
  BitWriter &BL(std::uint32_t value) { return Few(2, 0).Raw(4, value); }
  BitWriter &RD(double value) { return Raw(8, std::bit_cast<std::uint64_t>(value)); }
  BitWriter &BD(double value) { return Few(2, 0).RD(value); }
  BitWriter &DD(double value) { return Few(2, 3).RD(value); }
  BitWriter &P(const Vec3 &point) { return BD(point.x).BD(point.y).BD(point.z); }
  // A code, the number of bytes, then the handle with its high byte first, which limits handles to
  // 16 bits.
  BitWriter &H(int handle) { return Few(4, 4).Few(4, 2).Few(16, handle); }
  BitWriter &T(std::string_view text) {
    BS(text.size());
    for (const char character : text) Raw(1, character);
    return *this;
  }
  BitWriter &Add(const BitWriter &more) {
    bits.insert(bits.end(), more.bits.begin(), more.bits.end());
    return *this;
  }
  std::string Bytes() const {
    // The last byte is filled up with zero bits: 9 bits give 2 bytes.
    std::string bytes((bits.size() + 7) / 8, '\0');
    for (std::size_t i = 0; i < bits.size(); ++i) bytes[i / 8] |= bits[i] << (7 - i % 8);
    return bytes;
  }
};

class DwgWriter {
 public:
  DwgWriter(const OdDbDatabase &database, DwgFault wanted) : drawing(database), fault(wanted) {}

  std::string File() {
    // Fills layerHandles, which Block reads.
    Tables();
    Block(kModelSpace, "*Model_Space", drawing.showsOnLayout ? OdDbBlockTableRecord{} : drawing.modelSpace);
    if (drawing.showsOnLayout) Block(kPaperSpace, "*Paper_Space", drawing.modelSpace);
    for (std::size_t i = 0; i < drawing.blocks.size(); ++i) Block(kFirstBlock + i, "B", drawing.blocks[i]);
    // The map needs the offsets of all objects, so it comes after the last of them. A drawing
    // without a unit is written like one in inches.
    const std::string map = Map(), measurement = BitWriter().Raw(2, 0).Raw(2, drawing.metric.value_or(false)).Bytes();
    BitWriter head;
    // Two records of number, offset and size, for the map and the measurement. The 2 + 4 + 9 + 9 =
    // 24 bytes overwrite zeros from byte 19 on, within the first 64, so no offset shifts.
    head.Raw(2, 30).Raw(4, 2).Raw(1, 2).Raw(4, file.size()).Raw(4, map.size());
    head.Raw(1, 4).Raw(4, file.size() + map.size()).Raw(4, measurement.size());
    return file.replace(19, head.Bytes().size(), head.Bytes()) + map + measurement;
  }

 private:
  // The ranges must not run into each other: there is room for 90 layers and 100 blocks.
  enum Handles {
    kBlockTable = 1,
    kLayerTable,
    kModelSpace,
    kPaperSpace,
    kFirstLayer = 10,
    kFirstBlock = 100,
    kFirstEntity = 200
  };

  // Its fields and its handles, after those that all objects have.
  struct Body {
    // Handles are kept apart from the data, because the object states the bit at which they begin.
    int type = 0;
    BitWriter data, handles;
  };

  void Object(int handle, const Body &body) {
    BitWriter rest, all;
    rest.H(handle).BS(0).Add(body.data);
    // That bit is counted from the type on: 18 bits for the type, 32 for this number itself, then
    // the rest. With 100 bits of rest the handles begin at bit 150.
    all.BS(body.type).Raw(4, 18 + 32 + rest.bits.size()).Add(rest).Add(body.handles);
    const std::string sized = BitWriter().Raw(2, all.Bytes().size()).Bytes() + all.Bytes();
    // Noted before appending, so it points to the size in front of the object. The checksum covers
    // that size too.
    offsets[handle] = file.size();
    file += sized + BitWriter().Raw(2, DwgCrc(sized)).Bytes();
  }

  static Body Record(int type) { return {type, BitWriter().BL(0), BitWriter().H(0).H(0)}; }

  static Body Entry(int type, std::string_view name) {
    Body entry = Record(type);
    entry.data.T(name).Few(1, 0).BS(0).Few(1, 0);
    entry.handles.H(0);
    return entry;
  }

  void Tables() {
    Body blocks = Record(48), layers = Record(50);
    // The count leaves out model and paper space, whose handles follow all the same. Other blocks
    // are not listed; inserts point to them.
    blocks.data.BL(0);
    blocks.handles.H(kModelSpace).H(drawing.showsOnLayout ? kPaperSpace : 0);
    Object(kBlockTable, blocks);
    layers.data.BL(drawing.layers.size());
    for (const OdDbLayerTableRecord &record : drawing.layers) {
      // The index in the vector gives the handle: the third layer gets 12. Of two layers with one
      // name, entities get the later.
      const int handle = layerHandles[record.name] = kFirstLayer + (&record - drawing.layers.data());
      Body layer = Entry(51, record.name);
      layer.data.BS(0).BS(1);
      Object(handle, layer);
      layers.handles.H(handle);
    }
    Object(kLayerTable, layers);
  }

  void Block(int handle, std::string_view name, const OdDbBlockTableRecord &record) {
    // Entity handles are consecutive, so the whole chain is known beforehand: three entities from
    // 200 on link 200, 201, 202, then 0. An empty block has last below first and gives 0 as its
    // first.
    const int first = nextEntity, last = first + record.entities.size() - 1;
    const bool ring = fault == DwgFault::ChainInARing;
    Body block = Entry(49, name);
    block.data.Few(5, 0).P(record.basePoint);
    // In a ring the last entity links back to the first, and the block names a last one outside
    // its chain, so a reader waiting for it never gets there.
    block.handles.H(0).H(last < first ? 0 : first).H(last + ring);
    Object(handle, block);
    for (const OdDbEntity &entity : record.entities) {
      Body body;
      // The clear bit after the count of reactors says that links to the previous and next entity
      // follow among the handles. The previous one is always 0, so the chain can only be walked
      // forwards.
      body.data.Few(1, 0).Few(2, 2).BL(0).Few(1, 0).BS(256).BD(1).Few(4, 0).BS(entity.layer == kUnseenLayer).Raw(1, 0);
      body.handles.H(0).H(0).H(nextEntity < last ? nextEntity + 1 : ring ? first : 0).H(layerHandles[entity.layer]);
      body.type = std::visit([&](const auto &shape) { return Put(shape, body.data, body.handles); }, entity.shape);
      Object(nextEntity++, body);
    }
  }

  // Each gives the type.

  int Put(const auto &, BitWriter &, BitWriter &) { return 78; }

  int Put(const OdDbLine &line, BitWriter &data, BitWriter &) {
    const auto &[a, b] = line;
    // The first bit, being clear, says that z values follow; the last two leave thickness and
    // normal at their defaults.
    data.Few(1, 0).RD(a.x).DD(b.x).RD(a.y).DD(b.y).RD(a.z).DD(b.z).Few(2, 3);
    return 19;
  }

  int Put(const OdDbArc &arc, BitWriter &data, BitWriter &) {
    data.P(arc.circle.centre).BD(arc.circle.radius).Few(2, 2).P(arc.circle.normal).BD(arc.startAngle).BD(arc.endAngle);
    return 17;
  }

  int Put(const OdDbPolyline &polyline, BitWriter &data, BitWriter &) {
    const std::vector<OdVertex2d> &vertices = polyline.vertices;
    // The lie claims 1073741824 vertices, while only the real ones follow.
    const std::uint32_t count = fault == DwgFault::LyingCount ? 1 << 30 : vertices.size();
    // Bits for normal, elevation, bulges and closed: 25 for an open polyline, 537 for a closed
    // one. At least one vertex is needed below.
    data.BS(1 | 8 | 16 | 512 * polyline.closed).BD(polyline.elevation).P(polyline.normal).BL(count).BL(count);
    data.RD(vertices[0].x).RD(vertices[0].y);
    for (std::size_t i = 1; i < vertices.size(); ++i) data.DD(vertices[i].x).DD(vertices[i].y);
    for (const OdVertex2d &vertex : vertices) data.BD(vertex.bulge);
    return 77;
  }

  int Put(const OdDbEllipse &ellipse, BitWriter &data, BitWriter &) {
    data.P(ellipse.centre)
        .P(ellipse.majorAxis)
        .P(ellipse.normal)
        .BD(ellipse.ratio)
        .BD(ellipse.startParameter)
        .BD(ellipse.endParameter);
    return 35;
  }

  int Put(const OdDbSpline &spline, BitWriter &data, BitWriter &) {
    data.BL(1).BL(spline.degree).Few(3, 0).BD(0).BD(0).BL(spline.knots.size()).BL(spline.controlPoints.size());
    data.Few(1, 0);
    for (const double knot : spline.knots) data.BD(knot);
    for (const Vec3 &point : spline.controlPoints) data.P(point);
    return 36;
  }

  int Put(const OdDbFace &face, BitWriter &data, BitWriter &) {
    data.Few(2, 2).RD(face.corners[0].x).RD(face.corners[0].y).RD(face.corners[0].z);
    for (int i = 1; i < 4; ++i) data.DD(face.corners[i].x).DD(face.corners[i].y).DD(face.corners[i].z);
    return 28;
  }

  int Put(const OdDbBlockReference &insert, BitWriter &data, BitWriter &handles) {
    data.P(insert.position)
        .Few(2, 0)
        .RD(insert.scale.x)
        .DD(insert.scale.y)
        .DD(insert.scale.z)
        .BD(insert.rotation)
        .P(insert.normal);
    data.Few(1, 0).BS(insert.columns).BS(insert.rows).BD(insert.columnSpacing).BD(insert.rowSpacing);
    handles.H(kFirstBlock + insert.block);
    // Type 7 carries the counts and spacings too. Its handles are still found, as Object writes
    // where they begin.
    return insert.columns * insert.rows == 1 ? 7 : 8;
  }

  int Put(const OdDbText &line, BitWriter &data, BitWriter &handles) {
    const AlignedText aligned(line);
    const auto &[start, point, horizontal, vertical] = aligned;
    data.Raw(1, 0).RD(start.z).RD(start.x).RD(start.y).DD(point.x).DD(point.y).Few(1, 0).P(line.normal).Few(1, 1);
    data.RD(0).RD(line.rotation).RD(line.height).RD(1).T(line.text).BS(0).BS(horizontal).BS(vertical);
    handles.H(0);
    return 1;
  }

  // Each number takes four bytes.
  std::string Map() const {
    BitWriter pairs;
    const auto put = [&](int number) {
      // Seven bits a byte, lowest first, the top bit saying that more follows; the last byte holds
      // the sign. -300 becomes AC 82 80 40. Differences must stay below 2097152.
      for (int shift = 0; shift < 21; shift += 7) pairs.Raw(1, 0x80 | (std::abs(number) >> shift & 0x7F));
      pairs.Raw(1, number < 0 ? 0x40 : 0);
    };
    std::pair<int, int> last;
    for (const auto &entry : offsets) {
      put(entry.first - last.first);
      // Can be negative: the layer table has a lower handle than its layers but is written after
      // them.
      put(entry.second - last.second);
      last = entry;
    }
    // Size and checksum have their high byte first, unlike the numbers of Raw. An empty section of
    // size 2 ends the map.
    const std::string sized = BitWriter().Few(16, 2 + pairs.Bytes().size()).Add(pairs).Bytes();
    return sized + BitWriter().Few(16, DwgCrc(sized)).Few(16, 2).Bytes();
  }

  const OdDbDatabase &drawing;
  const DwgFault fault;
  std::string file = "AC1015" + std::string(58, '\0');
  std::map<int, int> offsets;
  std::map<std::string, int> layerHandles;
  // Runs on through all blocks, so no two entities share a handle.
  int nextEntity = kFirstEntity;
};

}  // namespace

std::string DxfOf(const OdDbDatabase &drawing) { return DxfWriter().File(drawing); }

std::string DxfOfGroups(const std::vector<std::string> &groups) {
  DxfWriter writer;
  writer.Groups({"0 SECTION", "2 ENTITIES"});
  writer.Groups(groups);
  writer.Groups({"0 ENDSEC", "0 EOF"});
  return writer.text;
}

std::string DwgOf(const OdDbDatabase &drawing, DwgFault fault) { return DwgWriter(drawing, fault).File(); }
