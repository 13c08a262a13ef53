#include "cppfiles/document/PostChecks.h"

#include <cmath>
#include <map>
#include <optional>
#include <set>

#include "CmdTargets/operations/MopMan.h"
#include "CmdTargets/part/PartModel.h"
#include "CmdTargets/part/ToolTypes.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/clsquery.h"
#include "ppg/ppg.h"

namespace {

using V = ToolValues;

std::string NameOf(const ToolEntry &entry) { return text_Cp1252ToUtf8(Tool_Record(entry).name); }

// The names that `nameIfChosen` gives, with commas between them, in the order of the operations and each only once.
template <class Chosen>
std::string NamesOf(const OperationSelection &operations, Chosen &&nameIfChosen) {
  std::vector<std::string> names;
  std::string list;
  for (const MopRecord *op : operations) {
    const std::optional<std::string> name = nameIfChosen(*op);
    if (!name || std::ranges::count(names, *name) > 0) continue;
    list += (names.empty() ? "" : ", ") + *name;
    names.push_back(*name);
  }
  return list;
}

void AddUnfitToolpaths(const OperationSelection &operations, std::vector<PostObjection> &objections) {
  if (std::ranges::none_of(operations, [](const MopRecord *op) { return post_IsToolpathUnfit(*op); })) return;
  const std::string names = NamesOf(operations, [](const MopRecord &op) {
    return post_IsToolpathUnfit(op) ? std::optional(mop_NameInMessages(op)) : std::nullopt;
  });
  objections.push_back({{0, "These operations have no toolpath or are out of date: %1.", {names}},
                        {63009, "These operations have no toolpath or are out of date: %1.  Post anyway?", {names}}});
}

// Whether an operation moves the tool without a spindle speed or a cut feed. A speed below 1 is none, because it is
// written as a whole number. A program that was read from CL text names its own speeds, and the feed of a tap follows
// from its pitch.
bool LacksSpeedOrFeed(const MopRecord &op) {
  if (!op.tool || !op.feeds || !op.toolpath || !cls_FindMotionStart(*op.toolpath)) return false;
  return std::trunc(op.feeds->spindleSpeed) == 0 || (op.type != MopType::Tapping && !(op.feeds->cutFeed > 0));
}

void AddMissingSpeeds(const OperationSelection &operations, std::vector<PostObjection> &objections) {
  const std::string names = NamesOf(operations, [](const MopRecord &op) {
    return LacksSpeedOrFeed(op) ? std::optional(mop_NameInMessages(op)) : std::nullopt;
  });
  if (names.empty()) return;
  objections.push_back({{0, "These operations have the spindle speed 0, or no cut feed above 0: %1.", {names}}});
}

struct ToolDifference {
  bool inShape = false;
  std::string labels;

  void Note(bool differs, bool ofShape, const char *label) {
    if (!differs) return;
    inShape |= ofShape;
    labels.append(labels.empty() ? "" : ", ").append(label);
  }
};

// Compares two tools in what the tool's dialog shows for their type, and in their direction.
ToolDifference Compare(const ToolEntry &a, const ToolEntry &b) {
  const ToolType *type = ToolTypeOf(a);
  if (!type || type != ToolTypeOf(b)) return {type != ToolTypeOf(b)};
  const ToolValues first = ShownToolValues(a), second = ShownToolValues(b);
  const auto turnsLeft = [](const ToolEntry &tool) {
    return Tool_Record(tool).direction == SpindleDirection::CounterClockwise;
  };
  ToolDifference difference;
  for (const ToolField &field : type->Fields()) {
    constexpr ToolMeasure kNotOfShape[] = {&V::holderDiameter, &V::holderLength,  &V::toolLength,
                                           &V::fluteLength,    &V::shankDiameter, &V::insertRadius};
    const bool ofShape = std::ranges::count(kNotOfShape, field.measure) == 0;
    difference.Note(first.*field.measure != second.*field.measure, ofShape, field.label);
  }
  difference.Note(first.profileFile != second.profileFile, true, "Profile");
  difference.Note(first.inserts != second.inserts, false, "Inserts");
  difference.Note(turnsLeft(a) != turnsLeft(b), false, "Direction");
  return difference;
}

PostObjection SharedNumber(const ToolEntry &first, const ToolEntry &second, const ToolDifference &difference) {
  const std::vector facts{NameOf(first), NameOf(second), std::to_string(Tool_Record(first).toolNumber),
                          difference.labels};
  if (difference.inShape) {
    return {
        {0, "The tools %1 and %2 differ but have the same tool number %3; the second would never be loaded.", facts}};
  }
  return {.statement = {0,
                        "The tools %1 and %2 have the same tool number %3 but differ in %4; the second would never be "
                        "loaded.",
                        facts},
          .isSlight = true};
}

// Objects to numbers that different tools share. For each number only the worst difference counts.
void AddSharedNumbers(const OperationSelection &operations, std::vector<PostObjection> &objections) {
  std::map<int, const ToolEntry *> firstWith;
  std::map<int, PostObjection> found;
  for (const MopRecord *op : operations) {
    if (!op->tool || !op->toolpath) continue;
    const auto &[number, first] = *firstWith.emplace(Tool_Record(*op->tool).toolNumber, op->tool).first;
    const ToolDifference difference = Compare(*first, *op->tool);
    if (!difference.inShape && (difference.labels.empty() || found.contains(number))) continue;
    found.insert_or_assign(number, SharedNumber(*first, *op->tool, difference));
  }
  for (const auto &[number, objection] : found) objections.push_back(objection);
}

// Degrees, counter-clockwise; 0 without a rotation.
double AngleOf(const MopRecord *turn) {
  if (!turn) return 0;
  return turn->rotation->direction ? -turn->rotation->angle : turn->rotation->angle;
}

// Finds an operation that counts on a turn of the table that isn't posted. Only a Rotate Table operation turns the
// table.
void AddMissingRotation(const OperationSelection &operations, const OperationRing &all,
                        std::vector<PostObjection> &objections) {
  const MopRecord *needed = nullptr, *posted = nullptr;
  for (const Owned<MopRecord> &op : all) {
    const bool isPosted = std::ranges::count(operations, op.get()) > 0;
    if (op->rotation) needed = op.get();
    if (op->rotation && isPosted) posted = op.get();
    if (!isPosted || !op->toolpath || AngleOf(needed) == AngleOf(posted)) continue;
    const std::vector names{mop_NameInMessages(*op), mop_NameInMessages(*needed)};
    objections.push_back({{0, "%1 needs the table turned by %2, which is not selected.", names}});
    return;
  }
}

// Finds an operation that a turn of the table has parted from its zero. Of the operations that set up the machine only
// the last one counts, so the turn drops the zero before it.
void AddLostZero(const OperationSelection &operations, const OperationRing &all,
                 std::vector<PostObjection> &objections) {
  const MopRecord *zero = nullptr, *turn = nullptr;
  for (const Owned<MopRecord> &op : all) {
    if (op->mcsFrame) {
      zero = op->mcsFrame->origin != Vec3{} ? op.get() : nullptr;
      turn = nullptr;
    }
    if (op->rotation) turn = op.get();
    if (!zero || !turn || !op->toolpath || op.get() == turn || std::ranges::count(operations, op.get()) == 0) continue;
    const std::vector names{mop_NameInMessages(*op), mop_NameInMessages(*zero), mop_NameInMessages(*turn)};
    objections.push_back({{0, "%1 is not measured from the zero of %2, because %3 is between them.", names}});
    return;
  }
}

// Whether the machine turns its table on its own for this frame. The program then contains the turn.
bool TurnsFor(const Matrix3 &axes, const MachineRecord &machine) {
  RotarySolution solution;
  if (machine_SolveRotaryAngles(axes, machine, solution) != Status::Ok) return false;
  const RotaryAngles &angles = solution.candidates.front();
  return !bs_IsEqual(angles.primary, 0) || !bs_IsEqual(angles.secondary, 0);
}

// Finds an operation that needs another zero than those before it. No program moves the zero or clamps the part anew,
// so all its operations must count from one frame, as it lies on the table before the table turns.
void AddSecondZero(const OperationSelection &operations, const OperationRing &all, const MachineRecord &machine,
                   std::vector<PostObjection> &objections) {
  CoordFrame table;
  std::optional<CoordFrame> common;
  for (const Owned<MopRecord> &op : all) {
    if (op->rotation) (void)mop_GetSetupFrame(machine, *op, table);
    if (!op->toolpath || op->rotation || std::ranges::count(operations, op.get()) == 0) continue;
    const CoordFrame &frame = op->toolpath->msys;
    if (TurnsFor(frame.axes, machine)) continue;
    const auto turned = [&](const Vec3 &axis) { return ToLocal(table.axes, axis); };
    const CoordFrame onTable{ToLocal(table, frame.origin),
                             {turned(frame.axes.x), turned(frame.axes.y), turned(frame.axes.z)}};
    if (!common) common = onTable;
    if (part_IsSameFrame(onTable, *common)) continue;
    const std::vector name{mop_NameInMessages(*op)};
    objections.push_back(
        {{0,
          "Post %1 as a second program.  It needs a different zero from the operations before it, or the part clamped "
          "in a different way.",
          name},
         {0,
          "%1 needs a different zero from the operations before it, or the part clamped in a different way.  A program "
          "has only one zero, so all operations would be cut there.  Post all in one program?",
          name}});
    return;
  }
}

// The last Set MCS, if none stands before an operation with a tool. Many put it behind all operations because it is set
// last on a machine, too. Null if an operation turns the table, which may have a part in it.
const MopRecord *FindZeroBehindAll(const OperationRing &all) {
  const MopRecord *zero = nullptr;
  for (const Owned<MopRecord> &op : all) {
    if (op->rotation || (zero && op->tool)) return nullptr;
    if (op->mcsFrame) zero = op.get();
  }
  return zero;
}

// Finds a zero behind all operations, which none of them uses. A zero that looks another way is left out: it is for the
// next side, which has no operations yet.
void AddUnusedZero(const OperationSelection &operations, const OperationRing &all,
                   std::vector<PostObjection> &objections) {
  const MopRecord *zero = FindZeroBehindAll(all);
  const auto missesIt = [&](const MopRecord *op) {
    if (!op->toolpath) return false;
    const CoordFrame &frame = op->toolpath->msys, &unused = *zero->mcsFrame;
    return bs_PointsEqualTol(frame.axes.z, unused.axes.z, kPointTolerance) &&
           !bs_PointsEqualTol(frame.origin, unused.origin, bs_GetTolerance(Tolerance::General));
  };
  if (!zero || std::ranges::none_of(operations, missesIt)) return;
  objections.push_back(
      {.statement = {0,
                     "No operation uses the zero of %1, because %1 comes after all operations.  To use this zero, drag "
                     "%1 onto \"Machining Operations\" in the browser, and generate the operations again.  Heights "
                     "that you have typed are then also measured from this zero.",
                     {mop_NameInMessages(*zero)}},
       .isSlight = true});
}

// Remarks.

std::string Short(double length) { return text_Format("%.6g", length); }

// The words with which the post calls the tool's registers, such as "H3 and D3".
std::string RegisterWords(const PostDefinition &d, const CuttingTool &tool) {
  const std::pair<std::string, int> variables[] = {{"[TOOL_NUM]", tool.toolNumber},
                                                   {"[TOOL_ADJST_REG]", tool.adjustRegister},
                                                   {"[TOOL_CUTCOM_REG]", tool.cutcomRegister}};
  std::string words;
  for (const std::string address : {"H", "D"}) {
    for (const auto &[variable, value] : variables) {
      const bool isWritten = std::ranges::any_of(
          std::initializer_list<const PostLines *>{&d.TOOLCHANGE_FirstMacro, &d.TOOLCHANGE_Macro,
                                                   &d.TOOLCHANGE_CutComLeft, &d.TOOLCHANGE_CutComRight},
          [&](const PostLines *lines) { return ppg_Mentions(*lines, address + variable); });
      if (isWritten) words += (words.empty() ? "" : " and ") + address + std::to_string(value);
    }
  }
  return words;
}

bool HasOwnRegisters(const CuttingTool &tool) {
  const auto isOwn = [&](int number) { return number == 0 || number == tool.toolNumber; };
  return isOwn(tool.adjustRegister) && isOwn(tool.cutcomRegister);
}

// The register from which the post takes the tool's length, when that is 0, which is always empty. Some controls take
// length and radius from one D.
std::string EmptyLengthRegister(const PostDefinition &d, const CuttingTool &tool) {
  if (RegisterWords(d, tool).starts_with("H0")) return "H0";
  const bool takesD = ppg_Mentions(d.TOOLCHANGE_FirstMacro, "D[TOOL_ADJST_REG]") ||
                      ppg_Mentions(d.TOOLCHANGE_Macro, "D[TOOL_ADJST_REG]");
  return takesD && tool.adjustRegister == 0 ? "D0" : "";
}

bool IsCompensated(const MopRecord &op) { return op.toolpath && cls_FindKeyword(*op.toolpath, nullptr, "CUTCOM"); }

// Whether the post writes D0 for a compensated operation with this tool, which would leave out the wear.
bool LacksWear(const OperationSelection &operations, const ToolEntry *tool, const std::string &words) {
  return words.ends_with("D0") &&
         std::ranges::any_of(operations, [&](const MopRecord *op) { return op->tool == tool && IsCompensated(*op); });
}

void AddRegisters(const OperationSelection &operations, const PostDefinition &definition,
                  std::vector<Remark> &remarks) {
  std::set<const ToolEntry *> seen;
  for (const MopRecord *op : operations) {
    if (!op->tool || !op->toolpath || !seen.insert(op->tool).second) continue;
    const CuttingTool &tool = Tool_Record(*op->tool);
    const std::string words = RegisterWords(definition, tool);
    if (words.empty() || (HasOwnRegisters(tool) && !LacksWear(operations, op->tool, words))) continue;
    remarks.push_back(
        {{0,
          "%1 has the Adjust Register %2 and the Cutcom Register %3.  The post writes %4.",
          {NameOf(*op->tool), std::to_string(tool.adjustRegister), std::to_string(tool.cutcomRegister), words}}});
  }
}

// How far the post moves the edge off the wall, in millimetres; none where it leaves that to something else.
std::optional<double> ReverseBoringShift(const PostDefinition &d) {
  for (const PostLines *lines : {&d.CYCLES_BoreReverseNoDwellCode, &d.CYCLES_BoreReverseDwellCode}) {
    for (const std::string &line : *lines) {
      for (std::size_t place = 0; (place = line.find('Q', place)) != line.npos; ++place) {
        std::string_view number = std::string_view(line).substr(place + 1);
        if (const auto shift = text_TakeDouble(number)) return *shift * (d.GENERAL_Units ? 1 : kMillimetresPerInch);
      }
    }
  }
  return std::nullopt;
}

// The diameter of the smallest hole for a reverse boring tool that is moved aside by `shift`. The edge, and the shank
// on the other side, must both pass.
double SmallestHole(const CuttingTool &tool, double shift) {
  return 2 * std::max(tool.radius - shift, tool.shankDiameter / 2 + shift);
}

void AddReverseBoring(const OperationSelection &operations, const PostDefinition &definition, bool metric,
                      std::vector<Remark> &remarks) {
  const std::optional<double> given = ReverseBoringShift(definition);
  for (const MopRecord *op : operations) {
    if (op->type != MopType::ReverseBoring || !op->tool || !op->toolpath || !given) continue;
    const double shift = *given / (metric ? 1 : kMillimetresPerInch);
    remarks.push_back(
        {{0,
          "%1: the program moves the tool %2 away from the wall, so %3 only fits through holes of %4 or more.",
          {mop_NameInMessages(*op), Short(shift), NameOf(*op->tool),
           Short(SmallestHole(Tool_Record(*op->tool), shift))}}});
  }
}

bool TurnsLeft(const MopRecord &op) {
  if (!op.tool || !op.toolpath || op.type == MopType::Tapping) return false;
  return cls_HasLeftHandTool(op) || (op.feeds && op.feeds->spindleSpeed < 0);
}

}  // namespace

std::string post_NamesOf(const OperationSelection &operations) {
  return NamesOf(operations, [](const MopRecord &op) { return std::optional(mop_NameInMessages(op)); });
}

bool post_IsToolpathUnfit(const MopRecord &op) { return mopman_OutdatedPartsOfToolpath(op) != 0; }

std::vector<PostObjection> post_FindObjections(const OperationSelection &operations, const OperationRing &all) {
  std::vector<PostObjection> objections;
  AddUnfitToolpaths(operations, objections);
  AddMissingSpeeds(operations, objections);
  AddSharedNumbers(operations, objections);
  AddMissingRotation(operations, all, objections);
  return objections;
}

std::vector<PostObjection> post_FindOtherZeros(const OperationSelection &operations, const OperationRing &all,
                                               const MachineRecord &machine) {
  std::vector<PostObjection> objections;
  AddLostZero(operations, all, objections);
  if (objections.empty()) AddSecondZero(operations, all, machine, objections);
  if (objections.empty()) AddUnusedZero(operations, all, objections);
  return objections;
}

std::vector<PostObjection> post_FindMissingLengths(const OperationSelection &operations,
                                                   const PostDefinition &definition) {
  std::string empty;
  const std::string tools = NamesOf(operations, [&](const MopRecord &op) -> std::optional<std::string> {
    const std::string number = op.tool && op.toolpath ? EmptyLengthRegister(definition, Tool_Record(*op.tool)) : "";
    if (number.empty()) return std::nullopt;
    empty = number;
    return NameOf(*op.tool);
  });
  if (tools.empty()) return {};
  return {{.statement = {0,
                         "These tools would come down too far: %2.  Their Tool Number or Adjust Register is 0, so the "
                         "post gets their length from %1, which is always 0.",
                         {empty, tools}},
           .isSlight = true}};
}

std::vector<Remark> post_FindRemarks(const OperationSelection &operations) {
  const std::string tools = NamesOf(
      operations, [](const MopRecord &op) { return TurnsLeft(op) ? std::optional(NameOf(*op.tool)) : std::nullopt; });
  if (tools.empty()) return {};
  return {{{0, "These mills and drills turn counter-clockwise: %1.", {tools}}}};
}

std::vector<Remark> post_FindRemarks(const OperationSelection &operations, const PostDefinition &definition,
                                     bool metric) {
  std::vector<Remark> remarks = post_FindRemarks(operations);
  AddRegisters(operations, definition, remarks);
  AddReverseBoring(operations, definition, metric, remarks);
  return remarks;
}
