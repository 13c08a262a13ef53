/*
 * Makes hole-making tools from their dimensions, draws their outlines, and stores them in part
 * files. Creating, rebuilding and reading a tool all go through DTool_Init, which checks the
 * dimensions, derives the kind and then draws the outline for that kind. The outline runs from the
 * shank down to the tip, and each kind has its own drawing of the part below the flute top.
 * Reading and writing have to keep the same order of fields.
 */
#include "cfiles/toolpath/tools/DTool.h"

#include "cfiles/base/files/archive.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools/ToolOutline.h"

namespace {

using enum DrillToolKind;

constexpr std::size_t kMaxNameLength = 135;
// 25 pairs of 8 and 4 bytes make 300. Writing and reading both use this, so the next data in the
// file begins at the right place.
constexpr int kSpareBytes = 25 * (sizeof(double) + sizeof(std::int32_t));
constexpr int kOldKindShift = 10;
constexpr double kRightAngle = 90;

DrillToolKind KindOf(const DrillToolSpec &spec) {
  // The tip angle is asked first, so a tool with a point is a drill or centre drill whatever its
  // pitch. The two special pitches are compared exactly and must come before the last line, which
  // takes any other pitch but 0 for a tap.
  if (spec.tipAngle != 0) return spec.tipDiameter == 0 ? Drill : CenterDrill;
  if (spec.threadPitch == kReverseBorePitch) return ReverseBore;
  if (spec.threadPitch == kReamerPitch) return Reamer;
  return spec.threadPitch == 0 ? Bore : Tap;
}

OutlineNormal PointNormal(const DrillToolValues &tool) { return ConeNormal(tool.tipAngle / 2 * kRadiansPerDegree); }

void DrawPoint(const DrillToolValues &tool, double radius, OutlineNormal atTip, OutlinePen &pen) {
  // A radius of 3 with a tip angle of 118 gives 3 * tan(31°), a point about 1.80 high.
  const double height = radius * std::tan((kRightAngle - tool.tipAngle / 2) * kRadiansPerDegree);
  pen.Corner(radius, height, kFacingOut, PointNormal(tool));
  pen.Point(0, 0, atTip);
}

void DrawFlatEnd(double radius, OutlineNormal side, OutlinePen &pen) {
  pen.Corner(radius, 0, side, kFacingDown);
  pen.Point(0, 0, kFacingDown);
}

bool HasPilot(const DrillToolValues &tool) { return tool.kind == CenterDrill && tool.taperAngle >= kZeroTolerance; }

void DrawCenterDrill(const DrillToolValues &tool, OutlinePen &pen) {
  if (!HasPilot(tool)) return DrawPoint(tool, tool.radius, PointNormal(tool), pen);
  // At 90 degrees the tangent below has no usable value, so the shoulder is drawn flat with no
  // rise.
  const bool flatShoulder = tool.taperAngle >= kRightAngle;
  const double pilot = tool.tipDiameter / 2, angle = tool.taperAngle * kRadiansPerDegree;
  const OutlineNormal chamfer = flatShoulder ? kFacingDown : ConeNormal(angle);
  // From a body radius of 5 to a pilot radius of 1 at 60 degrees, the chamfer rises 4 / tan(60°),
  // about 2.31.
  const double rise = flatShoulder ? 0 : (tool.radius - pilot) / std::tan(angle);
  pen.Corner(tool.radius, tool.tipLength + rise, kFacingOut, chamfer);
  pen.Corner(pilot, tool.tipLength, chamfer, kFacingOut);
  DrawPoint(tool, pilot, PointNormal(tool), pen);
}

// The head widens from the shank down to the cutting edge.
void DrawBore(const DrillToolValues &tool, OutlinePen &pen) {
  // DTool_BuildProfile has already brought the pen to the shank radius at the flute top. From
  // there one slanting line leads to the cutting edge at height 0.
  const OutlineNormal side = SideNormal(tool.shankDiameter / 2 - tool.radius, tool.fluteLength);
  pen.Turn(side);
  DrawFlatEnd(tool.radius, side, pen);
}

// The cutting edge is at the top of the head, which narrows below it.
void DrawReverseBore(const DrillToolValues &tool, OutlinePen &pen) {
  const OutlineNormal side = SideNormal(tool.radius - tool.shankDiameter / 2, tool.fluteLength);
  // The pen stands at the shank, so the line out to the cutting edge is a shoulder that faces up.
  pen.Turn(kFacingUp);
  pen.Corner(tool.radius, tool.fluteLength, kFacingUp, side);
  DrawFlatEnd(tool.shankDiameter / 2, side, pen);
}

// Fields come in the order in which DTool_Write puts them. An older file ends its tool early, and
// the fields it lacks keep their defaults.
Status ReadFields(double version, InputFile &file, DrillToolValues &tool) {
  QX_TRY(archive_Read(tool.id, file));
  QX_TRY(archive_ReadText(tool.name, kToolNameBytes, file));
  QX_TRY(archive_ReadAll(file, tool.kind, tool.radius, tool.cornerRadius, tool.fluteLength, tool.totalLength,
                         tool.taperAngle, tool.tipAngle, tool.threadPitch, tool.direction, tool.flutes,
                         tool.materialIndex));
  QX_TRY(archive_ReadText(tool.material, kToolMaterialBytes, file));
  QX_TRY(archive_ReadAll(file, tool.toolNumber, tool.adjustRegister, tool.cutcomRegister, tool.zOffset));
  if (version < kToolCommentVersion) return Status::Ok;

  QX_TRY(archive_ReadText(tool.comment, kToolCommentBytes, file));
  if (version < kToolShankVersion) return Status::Ok;

  // The direction is stored twice. From version 5 on, this second value replaces the first.
  QX_TRY(archive_ReadAll(file, tool.direction, tool.shankDiameter, tool.coolant, tool.tipDiameter, tool.tipLength));
  return archive_Skip(kSpareBytes, file);
}

}  // namespace

double DTool_PointRadius(const DrillToolValues &tool) { return HasPilot(tool) ? tool.tipDiameter / 2 : tool.radius; }

double DTool_PointLength(const DrillToolValues &tool, double radius) {
  // The same cone as in DrawPoint: a radius of 3 at 118 degrees gives 3 / tan(59°), again about
  // 1.80. The test keeps a tool without a tip angle from dividing by 0.
  const double widening = std::tan(tool.tipAngle / 2 * kRadiansPerDegree);
  return widening > kZeroTolerance ? radius / widening : 0;
}

void DTool_Free(DrillToolRecord *&tool) { delete std::exchange(tool, nullptr); }

Status DTool_Create(const DrillToolSpec &spec, Owned<DrillToolRecord> &tool) {
  Owned<DrillToolRecord> made = MakeOwned<DrillToolRecord>();
  QX_TRY(DTool_Init(spec, *made));
  tool = std::move(made);
  return Status::Ok;
}

Status DTool_Init(const DrillToolSpec &spec, DrillToolRecord &tool) {
  const bool finite = AllFinite({spec.diameter, spec.fluteLength, spec.totalLength, spec.tipAngle, spec.threadPitch,
                                 spec.tipDiameter, spec.shankDiameter, spec.taperAngle, spec.tipLength});
  // Flutes as long as the whole tool are refused, while a length of 0 passes. This check comes
  // before the first assignment, so a refused tool keeps its old values.
  if (!finite || spec.fluteLength < 0 || spec.fluteLength >= spec.totalLength) return Status::BadArgument;
  tool.name = spec.name.substr(0, kMaxNameLength);
  tool.kind = KindOf(spec);
  tool.direction = spec.clockwise ? SpindleDirection::Clockwise : SpindleDirection::CounterClockwise;
  tool.radius = spec.diameter / 2;
  tool.cornerRadius = 0;
  tool.fluteLength = spec.fluteLength;
  tool.totalLength = spec.totalLength;
  tool.tipAngle = spec.tipAngle;
  tool.threadPitch = spec.threadPitch;
  tool.tipDiameter = spec.tipDiameter;
  tool.shankDiameter = spec.shankDiameter;
  tool.taperAngle = spec.taperAngle;
  tool.tipLength = spec.tipLength;
  // Reads the kind and dimensions set above, so it has to follow them.
  DTool_BuildProfile(tool);
  tool.id = NextObjectId();
  return Status::Ok;
}

// A direction that is Unset comes back as clockwise, so a rebuild turns it into Clockwise. The
// corner radius has no place in the spec, and DTool_Init sets it to 0.
DrillToolSpec DTool_SpecOf(const DrillToolRecord &tool) {
  return {.name = tool.name,
          .clockwise = tool.direction != SpindleDirection::CounterClockwise,
          .diameter = 2 * tool.radius,
          .fluteLength = tool.fluteLength,
          .totalLength = tool.totalLength,
          .tipAngle = tool.tipAngle,
          .threadPitch = tool.threadPitch,
          .tipDiameter = tool.tipDiameter,
          .shankDiameter = tool.shankDiameter,
          .taperAngle = tool.taperAngle,
          .tipLength = tool.tipLength};
}

Owned<DrillToolRecord> DTool_Copy(const DrillToolRecord &tool) {
  // Only the values are copied, because the outline is owned by one record. A caller that needs
  // the outline of the copy has to call DTool_BuildProfile.
  Owned<DrillToolRecord> copy = MakeOwned<DrillToolRecord>(DrillToolRecord{DrillToolValues(tool)});
  copy->id = NextObjectId();
  return copy;
}

void DTool_BuildProfile(DrillToolRecord &tool) {
  // Only the two boring bars have a shank of their own width; the others go up from the flutes at
  // the same radius.
  const double shank = tool.kind == Bore || tool.kind == ReverseBore ? tool.shankDiameter / 2 : tool.radius;
  OutlinePen pen(shank, tool.totalLength);
  pen.Point(shank, tool.fluteLength, kFacingOut, kPointFluteTop);
  switch (tool.kind) {
    case Drill: DrawPoint(tool, tool.radius, kFacingDown, pen); break;
    case Tap:
    case Reamer: DrawFlatEnd(tool.radius, kFacingOut, pen); break;
    case Bore: DrawBore(tool, pen); break;
    case ReverseBore: DrawReverseBore(tool, pen); break;
    case CenterDrill: DrawCenterDrill(tool, pen); break;
    // A part file can hold a number that is no kind. Such a tool loses its outline, so that none
    // is left from earlier dimensions.
    default: return tool.profile.reset();
  }
  tool.profile = pen.Finish();
}

void DTool_UpgradeOld(DrillToolRecord &tool) {
  for (const DrillToolKind kind : {Drill, Tap, Bore, ReverseBore}) {
    // Turns 10, 11, 12 and 13 into 20 to 23. Today's numbers match none of these and stay.
    if (static_cast<int>(tool.kind) == static_cast<int>(kind) - kOldKindShift) tool.kind = kind;
  }
  tool.direction = SpindleDirection::Clockwise;
  tool.shankDiameter = 2 * tool.radius;
  tool.tipDiameter = tool.tipLength = 0;
  tool.coolant = Coolant::None;
  // Drawn again, since the kind and the shank have changed.
  DTool_BuildProfile(tool);
}

Status DTool_Write(OutputFile &file, const DrillToolRecord &tool) {
  archive_Write(tool.id, file);
  archive_WriteText(tool.name, kToolNameBytes, file);
  archive_WriteAll(file, tool.kind, tool.radius, tool.cornerRadius, tool.fluteLength, tool.totalLength, tool.taperAngle,
                   tool.tipAngle, tool.threadPitch, tool.direction, tool.flutes, tool.materialIndex);
  archive_WriteText(tool.material, kToolMaterialBytes, file);
  archive_WriteAll(file, tool.toolNumber, tool.adjustRegister, tool.cutcomRegister, tool.zOffset);
  archive_WriteText(tool.comment, kToolCommentBytes, file);
  // The direction is repeated here because ReadFields takes it again in this block.
  archive_WriteAll(file, tool.direction, tool.shankDiameter, tool.coolant, tool.tipDiameter, tool.tipLength);
  archive_WriteZeros(kSpareBytes, file);
  return file.status();
}

Status DTool_Read(double version, InputFile &file, Owned<DrillToolRecord> &tool) {
  Owned<DrillToolRecord> read = MakeOwned<DrillToolRecord>();
  QX_TRY(ReadFields(version, file, *read));
  const ObjectId id = read->id;
  const DrillToolKind kind = read->kind;
  // The spec is a separate value with its own name text, so the same record can be read from and
  // written to. Dimensions that DTool_Init refuses make the reading fail, and the caller's tool
  // stays as it was.
  QX_TRY(DTool_Rebuild(DTool_SpecOf(*read), *read));
  read->id = id;
  // DTool_Init has derived a kind from the dimensions. The stored one goes back, so that
  // DTool_UpgradeOld still finds the old numbers.
  read->kind = kind;
  tool = std::move(read);
  return Status::Ok;
}
