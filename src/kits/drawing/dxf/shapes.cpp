/*
 * Makes the shape of an entity out of the groups of one DXF record. ShapeOf looks up the record's
 * type in kReaders and hands the record to the reader found there, while block and style names go
 * through the callbacks of the context. A POLYLINE gives only a shape of the right kind without
 * vertices. The records of its vertices must then go to AddVertex one by one, in file order, and
 * what it does with each depends on the kind of shape that ShapeOf chose.
 */
#include "kits/drawing/dxf/shapes.h"

#include <algorithm>
#include <map>
#include <numbers>

#include "kits/drawing/Placement.h"

namespace {

using Shape = OdDbEntity::Shape;
using Record = const DxfRecord &;
using Context = const DxfContext &;

enum PolylineFlag { kClosed = 1, k3d = 8, kPolygonMesh = 16, kClosedInN = 32, kPolyFace = 64 };
enum VertexFlag { kOfFrame = 16, kOfMesh = 64, kOfPolyFace = 128 };

// Angles stand in degrees in the file and are kept in radians: 90 becomes pi / 2.
double Angle(Record record, int code) { return record.Real(code) * (std::numbers::pi / 180); }
Vec3 Normal(Record record) { return record.Point(210, kAxisZ); }

OdDbCircle CircleOf(Record record) { return {record.Point(10), record.Real(40), Normal(record)}; }

// Groups 41 and 42 are parameters in radians already, so they don't go through Angle. Without
// group 42 the ellipse ends at a full turn.
Shape ReadEllipse(Record record, Context) {
  return OdDbEllipse{record.Point(10),   record.Point(11), Normal(record),
                     record.Real(40, 1), record.Real(41),  record.Real(42, 2 * std::numbers::pi)};
}

// Reads a spline. Its degree follows from the knots and control points that are there. The stated counts are not
// trusted, and may be missing, as may the degree.
Shape ReadSpline(Record record, Context) {
  OdDbSpline spline{.closed = (record.Int(70) & kClosed) != 0,
                    .knots = record.Reals(40),
                    .weights = record.Reals(41),
                    .controlPoints = record.Points(10),
                    .fitPoints = record.Points(11),
                    .startTangent = record.Point(12),
                    .endTangent = record.Point(13)};
  // Eight knots and four control points make degree 3. A spline that has only fit points keeps the
  // default degree.
  if (!spline.controlPoints.empty()) spline.degree = std::ssize(spline.knots) - std::ssize(spline.controlPoints) - 1;
  // A missing group 71 falls back to the derived degree and so passes. A stated 2 where the knots
  // give 3 throws.
  RequireSound(spline.controlPoints.empty() || record.Int(71, spline.degree) == spline.degree);
  return spline;
}

// Reads a helix as the spline that comes with it. The spline's groups come first; those of the helix have the same
// codes.
Shape ReadHelix(Record record, Context context) {
  DxfRecord spline = record;
  const auto isOwn = [&](const DxfRecord::Group &group) {
    return group.code == 100 && record.TextOf(group) == "AcDbHelix";
  };
  // Cuts off everything from the helix's own marker on. Reals and Points gather by code alone, so
  // its groups 10 and 40 would otherwise end up among the control points and knots. Without a
  // marker nothing is cut.
  spline.groups.erase(std::ranges::find_if(spline.groups, isOwn), spline.groups.end());
  return ReadSpline(spline, context);
}

Shape ReadLightPolyline(Record record, Context) {
  OdDbPolyline polyline{{}, (record.Int(70) & kClosed) != 0, record.Real(38), Normal(record)};
  // Goes through the groups in file order, because only the order tells which vertex a bulge
  // belongs to. Group 10 starts a vertex, and 20 and 42 fill in the latest one; before the first
  // 10 there is none, so they are skipped. 10, 20, 42, 10, 20 gives two vertices, of which only
  // the first has a bulge from the file.
  for (const DxfRecord::Group &group : record.groups) {
    if (group.code == 10) polyline.vertices.push_back({record.NumberOf(group)});
    if (group.code == 20 && !polyline.vertices.empty()) polyline.vertices.back().y = record.NumberOf(group);
    if (group.code == 42 && !polyline.vertices.empty()) polyline.vertices.back().bulge = record.NumberOf(group);
  }
  return polyline;
}

Shape ReadPolyline(Record record, Context) {
  constexpr int kSmoothed = 4;
  // A smoothed mesh has its size in groups 73 and 74, any other in 71 and 72. Flags of 20 (16 + 4)
  // therefore read 73 and 74.
  const int flags = record.Int(70), sizes = flags & kSmoothed ? 73 : 71;
  const bool closed = flags & kClosed;
  if (flags & kPolyFace) return OdDbPolyFaceMesh{};
  if (flags & kPolygonMesh)
    return OdDbPolygonMesh{record.Int(sizes), record.Int(sizes + 1), closed, (flags & kClosedInN) != 0};
  if (flags & k3d) return OdDb3dPolyline{{}, closed};
  // What has none of the flags above is flat. Its height comes from group 30 here, since AddVertex
  // takes only x, y and the bulge from the vertices.
  return OdDb2dPolyline{{{}, closed, record.Real(30), Normal(record)}};
}

Shape ReadFace(Record record, Context) {
  // A triangle may leave out the fourth corner; the third then stands twice.
  return OdDbFace{{record.Point(10), record.Point(11), record.Point(12), record.Point(record.Has(13) ? 13 : 12)}};
}

// Scales and counts that are missing are 1, so a plain INSERT is a single copy in the block's own
// size.
Shape ReadInsert(Record record, Context context) {
  return OdDbBlockReference{.block = context.blockNamed(record.Text(2)),
                            .position = record.Point(10),
                            .scale = {record.Real(41, 1), record.Real(42, 1), record.Real(43, 1)},
                            .normal = Normal(record),
                            .rotation = Angle(record, 50),
                            .columns = record.Int(70, 1),
                            .rows = record.Int(71, 1),
                            .columnSpacing = record.Real(44),
                            .rowSpacing = record.Real(45)};
}

// A DXF spells a line feed, a tab and a caret with a caret.
std::string PlainText(std::string_view coded, Context context) {
  // The two strings run side by side: the place of the letter in the first is that of its
  // character in the second, so a new pair needs an entry in both.
  constexpr std::string_view kLetters = "JI ", kCharacters = "\n ^";
  // Decoding must come first: in a double-byte code page such as 932, the byte of a caret can be
  // the second half of a character.
  std::string text = DecodeText(coded, context.codePage);
  // The search goes on behind the character just put in, so a caret that was spelled out isn't
  // read again: `^ J` becomes `^J` and stays so.
  for (std::size_t at = text.find('^'); at != text.npos; at = text.find('^', at + 1)) {
    // For a caret at the very end this reads the string's closing null, which is not among the
    // letters, so the caret stays.
    if (const std::size_t kind = kLetters.find(text[at + 1]); kind != kLetters.npos)
      text.replace(at, 2, 1, kCharacters[kind]);
  }
  return text;
}

OdDbText TextOf(Record record, Context context) {
  return {PlainText(record.Text(1), context),
          context.styleNamed(record.Text(7)),
          record.Point(10),
          Normal(record),
          record.Real(40),
          Angle(record, 50)};
}

// `vertical` is the code of the vertical alignment, which differs from entity to entity.
template <int vertical>
Shape ReadText(Record record, Context context) {
  OdDbText text = TextOf(record, context);
  // Without group 11 the text stays at group 10, where TextOf put it.
  if (record.Has(11)) AlignText({record.Int(71), record.Int(72), record.Int(vertical)}, record.Point(11), text);
  return text;
}

// Reads the entity if its text is an expression. Otherwise the text is the name of a file, which is not ours to open.
Shape ReadRText(Record record, Context context) {
  constexpr int kIsExpression = 1;
  // The flag is a bit, and a record without group 70 counts as an expression.
  return record.Int(70, kIsExpression) & kIsExpression ? Shape(RText{TextOf(record, context)}) : Shape();
}

Shape ReadMText(Record record, Context context) {
  std::string text;
  // A long text comes in pieces, in groups 3 with the last piece in group 1. They are joined
  // before PlainText sees them, since a character or a caret pair may be split between two pieces.
  for (const DxfRecord::Group &group : record.groups) {
    if (group.code == 3) text += record.TextOf(group);
  }
  // The direction by the angle of group 50, which counts only if group 11 doesn't give the
  // direction itself.
  const Vec3 turned = OdPlaneOf(Normal(record)).Turned(OdTurnedAt({}, Angle(record, 50)).x);
  return OdDbMText{.text = PlainText(text.append(record.Text(1)), context),
                   .style = context.styleNamed(record.Text(7)),
                   .location = record.Point(10),
                   .direction = record.Has(11) ? record.Point(11) : turned,
                   .normal = Normal(record),
                   .height = record.Real(40),
                   .referenceWidth = record.Real(41),
                   .actualWidth = record.Real(42),
                   .actualHeight = record.Real(43),
                   .spacingFactor = record.Real(44, 1),
                   .attachment = record.Int(71, 1),
                   .drawingDirection = record.Int(72, 1)};
}

// The keys must match the record's type exactly. The values are plain function pointers, so a
// lambda here can't capture anything. The map is filled while the program starts, so ShapeOf must
// not be called from the constructors of globals in other sources.
const std::map<std::string_view, Shape (*)(Record, Context)> kReaders{
    {"LINE",
     [](Record record, Context) -> Shape {
       return OdDbLine{record.Point(10), record.Point(11)};
     }},
    {"POINT", [](Record record, Context) -> Shape { return OdDbPoint{record.Point(10)}; }},
    {"CIRCLE", [](Record record, Context) -> Shape { return CircleOf(record); }},
    {"ARC",
     [](Record record, Context) -> Shape {
       return OdDbArc{CircleOf(record), Angle(record, 50), Angle(record, 51)};
     }},
    {"ELLIPSE", ReadEllipse},
    {"SPLINE", ReadSpline},
    {"HELIX", ReadHelix},
    {"LWPOLYLINE", ReadLightPolyline},
    {"POLYLINE", ReadPolyline},
    {"3DFACE", ReadFace},
    {"INSERT", ReadInsert},
    {"TEXT", ReadText<73>},
    {"ATTDEF", ReadText<74>},
    {"ATTRIB", ReadText<74>},
    {"RTEXT", ReadRText},
    {"MTEXT", ReadMText}};

}  // namespace

Shape ShapeOf(const DxfRecord &record, const DxfContext &context) {
  const auto reader = kReaders.find(record.type);
  return reader == kReaders.end() ? Shape() : reader->second(record, context);
}

void AddVertex(const DxfRecord &vertex, Shape &shape) {
  const int flags = vertex.Int(70);
  // Points of the frame steer a smoothed curve but don't lie on it, so they are left out.
  if (flags & kOfFrame) return;
  // A shape holds one kind at a time, so at most one of these four applies.
  if (auto *flat = std::get_if<OdDb2dPolyline>(&shape))
    flat->vertices.push_back({vertex.Real(10), vertex.Real(20), vertex.Real(42)});
  if (auto *spatial = std::get_if<OdDb3dPolyline>(&shape)) spatial->vertices.push_back(vertex.Point(10));
  if (auto *grid = std::get_if<OdDbPolygonMesh>(&shape)) grid->vertices.push_back(vertex.Point(10));
  auto *mesh = std::get_if<OdDbPolyFaceMesh>(&shape);
  if (!mesh) return;
  // In a polyface mesh, positions and faces come as the same type of record. Flags of 128 alone
  // make a face, 192 (128 + 64) a position. Without the 64, a record that has a first corner in
  // group 71 is also taken for a face, even if the 128 is missing.
  if ((flags & (kOfMesh | kOfPolyFace)) == kOfPolyFace || (!(flags & kOfMesh) && vertex.Has(71))) {
    // Kept as the file has them: DXF counts positions from 1 and makes a number negative where the
    // edge is invisible.
    mesh->faces.push_back({vertex.Int(71), vertex.Int(72), vertex.Int(73), vertex.Int(74)});
  } else {
    mesh->vertices.push_back(vertex.Point(10));
  }
}
