/*
 * Turns the values of the tool dialog into mill and drill records and back, driven by one table of
 * tool types. A type's field list decides which measures count: CreateTool and RebuildTool pass
 * the values through OnlyShown, which leaves hidden measures at 0, then through FindFault, and
 * MillSpec or DrillSpec hands them to the builders. Both report failure as a status, and WhyNoTool
 * repeats the check to find the words. The way back runs from a record through ToolTypeOf and
 * ToolValuesOf. The table is the only lasting state, and tools are matched to types by address in
 * it.
 */
#include "CmdTargets/part/ToolTypes.h"

#include "CmdTargets/part/CoarseThreads.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/usermessage.h"

namespace {

using V = ToolValues;
using Shape = MillToolShape;
using Drill = DrillToolKind;

// Puts mill shapes and drill kinds on one number line, so that a single `kind` can hold either.
// IsMill depends on the two ranges staying apart.
constexpr std::int32_t Kind(auto code) { return static_cast<std::int32_t>(code); }

// Fields that several types share. The corner radius and the tip angle have the same id, 1611, so
// no type may list both.
constexpr ToolField kCorner{&V::cornerRadius, 1611, "C. Radius"}, kTaper{&V::taperAngle, 1615, "Taper Angle"},
    kShank{&V::shankDiameter, 1626, "Shank Dia."}, kPitch{&V::threadPitch, 1273, "Thread Pitch"},
    kTipAngle{&V::tipAngle, 1611, "Tip Angle"};

struct DefaultSize {
  ToolMeasure measure;
  PerUnit<double> value;
};

// Each pair is inch, then millimetre. The sizes are round numbers in either unit, not conversions:
// a diameter of 0.5 or 12. Angles are the same in both.
constexpr DefaultSize kDefaults[] = {
    {&V::holderDiameter, {1, 30}}, {&V::holderLength, {1.5, 45}},  {&V::toolLength, {4, 90}},
    {&V::fluteLength, {2.5, 60}},  {&V::diameter, {0.5, 12}},      {&V::cornerRadius, {0.125, 3}},
    {&V::taperAngle, {10, 10}},    {&V::shankDiameter, {0.25, 6}}, {&V::threadPitch, {0.1, 1}},
    {&V::insertRadius, {0.01, 1}}, {&V::tipAngle, {120, 120}},     {&V::tipDiameter, {0.25, 6}},
    {&V::tipLength, {0.5, 12}}};

// The values without the measures that the type hides.
ToolValues OnlyShown(const ToolType &type, const ToolValues &values) {
  // `inserts` becomes 0 or 1 here, so two values that both mean yes compare equal later.
  ToolValues shown{.name = values.name, .inserts = type.offersInserts && values.inserts};
  for (const ToolField &field : type.Fields()) shown.*field.measure = values.*field.measure;
  // Without inserts their radius has no effect. Clearing it keeps a leftover number from failing a
  // rule or counting as a difference.
  if (!shown.inserts) shown.insertRadius = 0;
  if (type.Is(Shape::UserDefined)) shown.profileFile = values.profileFile;
  return shown;
}

// What is wrong with the values of a tool, for the user. The builders would take some of these values, though no such
// tool can be.
std::optional<UserText> FindFault(const ToolType &type, const ToolValues &values) {
  constexpr double kFlatTip = 180, kFlatShoulder = 90;
  constexpr std::size_t kLongestPath = 1023;
  // Negative measures are caught first, so the rules below can compare with 0 by `==`. Only the
  // type's own list is searched, because the message needs the field's label.
  for (const ToolField &field : type.Fields()) {
    if (values.*field.measure < 0) return UserText{0, "%1 must not be less than 0.", {appsup_Text({0, field.label})}};
  }
  const double radius = values.diameter / 2;
  // A taper mill may come to a point: diameter 0 passes if its taper angle is above 0. A center
  // drill may have a taper angle of exactly 90, a flat shoulder.
  const bool isTaperMill = type.Is(Shape::TaperFlat), mayHaveShoulder = type.Is(Drill::CenterDrill);
  struct Rule {
    bool isBroken;
    std::string_view text;
  };
  // The order matters, as the first broken rule is the one reported. Hidden measures are 0 and
  // break no rule of their own: a user-defined mill has flute length 0, which is below any tool
  // length that passed the first rule.
  const Rule rules[] = {
      {values.toolLength == 0, "Tool Length must be more than 0."},
      {values.fluteLength >= values.toolLength, "Flute Length must be less than Tool Length."},
      {values.taperAngle > kFlatShoulder || (values.taperAngle == kFlatShoulder && !mayHaveShoulder),
       "Taper Angle must be less than 90.  It is half the angle that is marked on the tool: 45 for a 90 degree bit."},
      {values.diameter == 0 && !(isTaperMill && values.taperAngle > 0), "Diameter must be more than 0."},
      {values.cornerRadius > radius + kPointTolerance && !isTaperMill, "C. Radius must be at most half of Diameter."},
      {values.insertRadius > radius, "Insert Radius must be at most half of Diameter."},
      {values.shankDiameter > values.diameter + kPointTolerance && type.Is(Shape::Lollipop),
       "Shank Dia. must be at most Diameter."},
      {values.tipAngle > kFlatTip, "Tip Angle must be at most 180."},
      {values.tipDiameter > values.diameter, "Tip Dia. must be at most Diameter."},
      {values.tipLength > values.toolLength, "Tip Length must be at most Tool Length."},
      {values.profileFile.size() > kLongestPath, "The path of the User Defined Tool File is too long."},
  };
  const Rule *broken = std::ranges::find(rules, true, &Rule::isBroken);
  if (broken == std::end(rules)) return std::nullopt;
  return UserText{0, broken->text};
}

// Expects values from OnlyShown. Where the type hides a measure that the builder needs, it is
// derived here: a ball of diameter 12 gets corner radius 6, and a mill without a shank field gets
// a shank as wide as its diameter.
MillToolSpec MillSpec(const ToolType &type, const ToolValues &values, const Trace *profile) {
  const auto shape = static_cast<Shape>(type.kind);
  return {.name = values.name,
          .diameter = values.diameter,
          .cornerRadius = shape == Shape::Ball ? values.diameter / 2 : values.cornerRadius,
          .fluteLength = values.fluteLength,
          .totalLength = values.toolLength,
          .taperAngle = values.taperAngle,
          .inserts = values.inserts != 0,
          .insertWidth = shape == Shape::CornerRadius ? values.cornerRadius : values.insertRadius,
          .shape = shape,
          .shankDiameter = type.Has(&V::shankDiameter) ? values.shankDiameter : values.diameter,
          .threadPitch = values.threadPitch,
          .profile = shape == Shape::UserDefined ? profile : nullptr};
}

// The shank of an edited mill whose type has no field for it. A tool library may have given it one that differs from
// the mill's diameter, and a wider one still has to stay clear of the part.
double KeptShank(const MillToolRecord &before, double diameter) {
  // The record holds a radius, the dialog a diameter.
  const double diameterBefore = 2 * before.radius;
  // An edit that leaves the diameter alone keeps even a narrower shank.
  if (bs_IsEqual(diameter, diameterBefore)) return before.shankDiameter;
  const bool wasWider = before.shankDiameter > diameterBefore + kPointTolerance;
  // With a diameter of 10 and a shank of 12, a change to 8 keeps 12, and a change to 14 gives 14.
  // A shank that wasn't wider follows the new diameter.
  return wasWider ? std::max(before.shankDiameter, diameter) : diameter;
}

// Reamer and reverse bore show no pitch, so their value would be 0. They get fixed pitches
// instead.
double PitchValue(const ToolType &type, const ToolValues &values) {
  if (type.Is(Drill::Reamer)) return kReamerPitch;
  return type.Is(Drill::ReverseBore) ? kReverseBorePitch : values.threadPitch;
}

// Unlike MillSpec, this passes no kind. Only the measures tell the builder which drill is meant,
// so the fixed pitches from PitchValue must not be dropped.
DrillToolSpec DrillSpec(const ToolType &type, const ToolValues &values) {
  return {.name = values.name,
          .diameter = values.diameter,
          .fluteLength = values.fluteLength,
          .totalLength = values.toolLength,
          .tipAngle = values.tipAngle,
          .threadPitch = PitchValue(type, values),
          .tipDiameter = values.tipDiameter,
          .shankDiameter = values.shankDiameter,
          .taperAngle = values.taperAngle,
          .tipLength = values.tipLength};
}

// The dialog's values don't include the spindle direction, so a rebuild takes it from the old
// tool. Every direction but CounterClockwise counts as clockwise.
template <class Spec>
Spec TurningLike(const CuttingTool &tool, Spec spec) {
  spec.clockwise = tool.direction != SpindleDirection::CounterClockwise;
  return spec;
}

}  // namespace

std::span<const ToolType> ToolTypes() {
  // Built once and never moved, so pointers to its entries stay valid and can be compared to tell
  // types apart.
  static const ToolType types[] = {
      {33195, "Ball Mill", "BallMill", Kind(Shape::Ball), {}},
      {33196, "Flat Mill", "FlatMill", Kind(Shape::Flat), {{&V::insertRadius, 1440, "Insert Radius"}}, true},
      {33198, "Corner Radius Mill", "CRadMill", Kind(Shape::CornerRadius), {kCorner}, true},
      {33199, "Taper Mill", "TaperMill", Kind(Shape::TaperFlat), {kCorner, kTaper, kShank}},
      {33201, "Thread Mill", "Thread Mill", Kind(Shape::Thread), {kPitch}},
      {33203, "Face Mill", "FaceMill", Kind(Shape::Face), {kShank}},
      {33204,
       "Dovetail Mill",
       "DoveTailMill",
       Kind(Shape::Dovetail),
       {kCorner, kTaper, {kShank.measure, 1617, kShank.label}}},
      {33205, "Lollipop Mill", "LollipopMill", Kind(Shape::Lollipop), {kCorner, kShank}},
      {33206, "User Defined Mill", "UserDefMill", Kind(Shape::UserDefined), {}},
      {33200, "Drill", "DrillTool", Kind(Drill::Drill), {kTipAngle}},
      {33207,
       "Center Drill",
       "CenterDrill",
       Kind(Drill::CenterDrill),
       {kTipAngle,
        {&V::tipDiameter, 1626, "Tip Dia."},
        {&V::tipLength, 1616, "Tip Length"},
        {kTaper.measure, 1054, kTaper.label}}},
      {33208, "Reamer", "Reamer", Kind(Drill::Reamer), {}},
      {33202, "Tap", "TapTool", Kind(Drill::Tap), {kPitch}},
      {33193, "Bore", "BoreTool", Kind(Drill::Bore), {kShank}},
      {33194, "Reverse Bore", "RBoreTool", Kind(Drill::ReverseBore), {kShank}},
  };
  return types;
}

// Holds only while every mill shape is numbered below Drill::Drill and no drill kind is.
bool ToolType::IsMill() const { return kind < Kind(Drill::Drill); }

std::vector<ToolField> ToolType::Fields() const {
  std::vector<ToolField> fields{{&V::holderDiameter, 1606, "Holder Diameter"},
                                {&V::holderLength, 1608, "Holder Length"},
                                {&V::toolLength, 1610, "Tool Length"}};
  // A user-defined mill has no flute length field, so OnlyShown leaves that measure at 0.
  if (!Is(Shape::UserDefined)) fields.push_back({&V::fluteLength, 1625, "Flute Length"});
  fields.push_back({&V::diameter, 1612, "Diameter"});
  fields.insert(fields.end(), ownFields.begin(), ownFields.end());
  return fields;
}

bool ToolType::Has(ToolMeasure measure) const { return std::ranges::count(Fields(), measure, &ToolField::measure) > 0; }

const ToolType *ToolTypeOf(const ToolEntry &tool) {
  // The entry must hold a mill or a drill: without a mill, the drill is read unchecked.
  std::int32_t kind = tool.mill ? Kind(tool.mill->shape) : Kind(tool.drill->kind);
  // The three tapered shapes share the Taper Mill entry, and the table lists only TaperFlat.
  if (kind == Kind(Shape::TaperBall) || kind == Kind(Shape::TaperCornerRadius)) kind = Kind(Shape::TaperFlat);
  const auto found = std::ranges::find(ToolTypes(), kind, &ToolType::kind);
  // The second test turns away a record whose kind number belongs to the other side of the table.
  return found != ToolTypes().end() && found->IsMill() == bool(tool.mill) ? &*found : nullptr;
}

ToolValues DefaultToolValues(const ToolType &type, UnitMode units) {
  ToolValues values{.name = std::string(type.defaultName) + "1"};
  // Fills hidden measures as well; OnlyShown drops them before a tool is made.
  for (const DefaultSize &size : kDefaults) values.*size.measure = size.value[units];
  // Must follow the loop, since the pitch depends on the default diameter.
  if (type.Is(Drill::Tap)) values.threadPitch = threads_CoarsePitch(values.diameter, units);
  // In inches, a flute of 2.5 at 10 degrees would narrow each side by 0.44, more than the radius
  // of 0.25. A flute of 0.5 takes only 0.09.
  if (type.Is(Shape::Dovetail)) values.fluteLength = values.diameter;  // the usual length would leave it no neck
  return values;
}

// Copies hidden measures too, such as the corner radius that MillSpec derived for a ball. Pass the
// result through OnlyShown before showing it. Measures that only the other kind of record has come
// out as 0.
ToolValues ToolValuesOf(const ToolEntry &tool) {
  const CuttingTool &record = Tool_Record(tool);
  return {.name = record.name,
          .holderDiameter = tool.holder.diameter,
          .holderLength = tool.holder.length,
          .toolLength = record.totalLength,
          .fluteLength = record.fluteLength,
          .diameter = 2 * record.radius,
          .cornerRadius = record.cornerRadius,
          .taperAngle = record.taperAngle,
          .shankDiameter = record.shankDiameter,
          .threadPitch = record.threadPitch,
          .insertRadius = tool.mill ? tool.mill->insertWidth : 0,
          .tipAngle = record.tipAngle,
          .tipDiameter = tool.drill ? tool.drill->tipDiameter : 0,
          .tipLength = tool.drill ? tool.drill->tipLength : 0,
          .inserts = tool.mill && tool.mill->inserts,
          .profileFile = tool.mill ? tool.mill->profileFile : ""};
}

ToolValues ShownToolValues(const ToolEntry &tool) { return OnlyShown(*ToolTypeOf(tool), ToolValuesOf(tool)); }

// Numbers are compared exactly, without a tolerance.
bool ToolValuesDiffer(const ToolType &type, const ToolValues &a, const ToolValues &b) {
  return OnlyShown(type, a) != OnlyShown(type, b);
}

Status CreateTool(const ToolType &type, const ToolValues &values, const Trace *profile, Owned<ToolEntry> &tool) {
  const ToolValues shown = OnlyShown(type, values);
  if (FindFault(type, shown)) return Status::BadArgument;
  const HolderSize holder{shown.holderDiameter, shown.holderLength};
  if (type.IsMill()) {
    Owned<MillToolRecord> mill;
    QX_TRY(MTOOL_Create(MillSpec(type, shown, profile), mill));
    // The spec carries only the curve itself, so the path is stored separately.
    mill->profileFile = shown.profileFile;
    tool = Tool_Create(std::move(mill), holder);
  } else {
    Owned<DrillToolRecord> drill;
    QX_TRY(DTool_Create(DrillSpec(type, shown), drill));
    tool = Tool_Create(std::move(drill), holder);
  }
  return Status::Ok;
}

Status RebuildTool(const ToolType &type, const ToolValues &values, const Trace *profile, ToolEntry &tool) {
  const ToolValues shown = OnlyShown(type, values);
  // A mill can become another type of mill, but not a drill, because the entry keeps its record.
  if (FindFault(type, shown) || type.IsMill() != bool(tool.mill)) return Status::BadArgument;
  if (tool.mill) {
    MillToolSpec spec = TurningLike(*tool.mill, MillSpec(type, shown, profile));
    // MillSpec has set the shank to the diameter here, which would lose a wider one from a tool
    // library.
    if (!type.Has(&V::shankDiameter)) spec.shankDiameter = KeptShank(*tool.mill, spec.diameter);
    QX_TRY(MTOOL_Rebuild(spec, *tool.mill));
    tool.mill->profileFile = shown.profileFile;
  } else {
    QX_TRY(DTool_Rebuild(TurningLike(*tool.drill, DrillSpec(type, shown)), *tool.drill));
  }
  // The holder changes only after the builder has succeeded, so a failed rebuild leaves it as it
  // was.
  tool.holder = {shown.holderDiameter, shown.holderLength};
  Tool_RebuildHolder(tool);
  return Status::Ok;
}

std::string WhyNoTool(const ToolType &type, const ToolValues &values) {
  // Uses the same filter and check as the two routines above, so the text matches the cause of
  // their failure.
  if (const std::optional<UserText> fault = FindFault(type, OnlyShown(type, values))) return appsup_Text(*fault);
  // What only the builders find out.
  if (type.Is(Shape::TaperFlat)) return appsup_Text({0, "C. Radius is too large for Diameter."});
  if (type.Is(Shape::Dovetail)) {
    return appsup_Text({0, "No neck is left: Taper Angle or Flute Length is too large for Diameter."});
  }
  // Reached by elimination: what remains is taken to be a user-defined mill whose profile failed.
  // Call this only after a failure, as good values would get a message, too.
  if (values.profileFile.empty()) return appsup_Text({0, "User Defined Tool File must name a curve."});
  return appsup_Text({0, "The tool's profile cannot be read from %1", {values.profileFile}});
}

std::vector<ToolEntry *> ToolList_OfType(ToolList &tools, const ToolType &type) {
  std::vector<ToolEntry *> found;
  for (ToolEntry &tool : tools) {
    // A tool without a type gives null here and so is in no type's list.
    if (ToolTypeOf(tool) == &type) found.push_back(&tool);
  }
  return found;
}

ToolEntry *ToolList_FindByName(ToolList &tools, const ToolType &type, const std::string &name) {
  for (ToolEntry *tool : ToolList_OfType(tools, type)) {
    if (Tool_Record(*tool).name == name) return tool;
  }
  return nullptr;
}

int ToolList_MaxToolNumber(const ToolList &tools) {
  // Starting at 0 means that negative tool numbers give 0 as well.
  int largest = 0;
  for (const ToolEntry &tool : tools) largest = std::max(largest, Tool_Record(tool).toolNumber);
  return largest;
}
