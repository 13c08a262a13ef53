#include "cfiles/machining/MopProgram.h"

#include <algorithm>
#include <cstdlib>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/Crossing.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/files/clsapt.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

constexpr double kStepsPerMillimetre = 100;

// Whether a statement that was put in by hand loads another tool.
bool LoadsOtherTool(const ClsToolpath &toolpath) {
  return std::ranges::any_of(toolpath.records, [&](const ClsRecord &r) { return cls_IsOtherTool(toolpath, r); });
}

// Follows which tool the program has loaded.
class Spindle {
 public:
  // An operation without a toolpath loads nothing, so the next one can't count on its tool.
  bool ChangesFor(const MopRecord &op) {
    const bool change = loaded != op.tool;
    if (change) loaded = op.toolpath ? std::optional(op.tool) : std::nullopt;
    if (op.toolpath && LoadsOtherTool(*op.toolpath)) loaded.reset();
    return change;
  }

 private:
  std::optional<ToolEntry *> loaded;
};

// Whether the toolpath may load another tool than the operation's: it names one, or was read from text.
bool LoadsToolOfText(const MopRecord &op) {
  if (!op.toolpath) return false;
  const ClsRecord *load = cls_FindKeyword(*op.toolpath, nullptr, "LOADTL");
  std::string_view number = load ? load->keyword().text : std::string_view();
  const bool isOther = load && op.tool && text_TakeInt(number) != Tool_Record(*op.tool).toolNumber;
  return isOther || !cls_FindMotionStart(*op.toolpath);
}

bool Names(const MopRecord &op, std::string_view keyword) {
  return op.toolpath && cls_FindKeyword(*op.toolpath, nullptr, keyword);
}

// The records that end what text, read or put in by hand, has switched on: it would hold in the next operation, too.
std::vector<ClsRecord> SwitchesOff(const MopRecord &op) {
  ClsModes modes;
  if (op.toolpath) std::ranges::for_each(op.toolpath->records, [&](const ClsRecord &record) { modes.Note(record); });
  std::vector<ClsRecord> records;
  const auto add = [&](const char *keyword) {
    records.emplace_back(ClsKind::Keyword).keyword() = {.keyword = keyword, .text = "OFF"};
  };
  if (modes.InCycle()) add("CYCLE");
  if (modes.cutcom && modes.cutcom->keyword().text != "OFF") add("CUTCOM");
  return records;
}

// The machine for which programs are written. On 5 axes only a machine whose first axis is Z has a head that tilts. Any
// other turns the part about that axis, and counts as a machine with 4 axes. This doesn't depend on the operations, or
// the programs of one job would count from two zeros.
MachineRecord AsWritten(MachineRecord machine) {
  const bool tilts = bs_IsEqualTol(std::abs(machine.primaryAxis.z), 1, kPointTolerance);
  if (machine.kind == MachineKind::FiveAxis && !tilts) machine.kind = MachineKind::FourAxis;
  machine.current = {};
  return machine;
}

// Whether the table turns before the tool moves again.
bool TurnsTable(std::span<MopRecord *const> next) {
  const auto found = std::ranges::find_if(next, [](const MopRecord *op) {
    return op->rotation || (op->toolpath && cls_FirstPositionRecord(*op->toolpath));
  });
  return found != next.end() && (*found)->rotation;
}

void WriteAptOpening(const AptProgramOptions &options, const MopRecord &first, OutputFile &file) {
  if (!options.suppressSeqno) file.WriteLine("SEQNO/OFF");
  if (!first.partNumber.empty()) file.WriteLine("PARTNO/" + cls_AptOneLine(first.partNumber));
  file.WriteLine("PARTNM/" + cls_AptOneLine(options.partName));
  file.WriteLine(cls_AptPoints("STKBOX", {options.box.min, options.box.max}));
}

}  // namespace

Status mop_WriteAptProgram(OutputFile &file, const AptProgramOptions &options, const MachineRecord &machine,
                           const OperationSelection &operations) {
  if (operations.empty()) return Status::Ok;
  WriteAptOpening(options, *operations.front(), file);
  MachineRecord written = AsWritten(machine);
  Spindle spindle;
  bool coolantSwitched = false;
  const std::vector<MopRecord *> program(operations.begin(), operations.end());
  for (std::size_t i = 0; i < program.size(); ++i) {
    const MopRecord &op = *program[i];
    const bool toolChange = spindle.ChangesFor(op) || LoadsToolOfText(op);
    if (LoadsToolOfText(op)) spindle = {};
    const std::span next = std::span(program).subspan(i + 1);
    std::vector<ClsRecord> ending = SwitchesOff(op);
    std::ranges::move(crossing_MovesAfter(op, next, options.workpiece, written), std::back_inserter(ending));
    if (TurnsTable(next)) ending.emplace_back(ClsKind::Rapid);
    QX_TRY(cls_WriteAptOperation(
        {toolChange, options.metric, options.optionBits, options.withToolComment, std::move(ending), coolantSwitched},
        op, written, file));
    coolantSwitched = Names(op, "COOLNT") || (coolantSwitched && !Names(op, "LOADTL"));
  }
  file.WriteLine("FINI");
  return file.status();
}

double mop_MachineStepsPerUnit(bool metric) {
  const char *variable = std::getenv("KESTRAN_OUTPUTSCALE");
  std::string_view text = variable ? variable : "";
  const double chosen = text_TakeDouble(text).value_or(0);
  return (chosen > 0 ? chosen : kStepsPerMillimetre) * (metric ? 1 : kMillimetresPerInch);
}

Status mop_WriteMachineProgram(OutputFile &file, double stepsPerUnit, const MachineRecord *machine,
                               const BoundingBox &workpiece, const OperationSelection &operations) {
  if (operations.empty()) return Status::Ok;
  for (const char *command : {"H;", "!MC1;", "^PA;", "!ZM0;"}) file.WriteLine(command);
  const std::vector<MopRecord *> program(operations.begin(), operations.end());
  const bool several = program.size() > 1;  // a single operation takes the tool that is in the mill
  Spindle spindle;
  DesktopMillState state;
  for (std::size_t i = 0; i < program.size(); ++i) {
    const MopRecord &op = *program[i];
    const bool toolChange = spindle.ChangesFor(op) && several && op.tool;
    std::vector<ClsRecord> moves;
    if (machine) moves = crossing_MovesAfter(op, std::span(program).subspan(i + 1), workpiece, AsWritten(*machine));
    QX_TRY(cls_WriteMachineOperation(toolChange, op, std::move(moves), stepsPerUnit, state, machine, file));
  }
  for (const char *command : {"!MC0;", "H"}) file.WriteLine(command);
  return file.status();
}
