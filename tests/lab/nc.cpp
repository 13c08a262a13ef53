// lab nc PROGRAM.nc PART.qxp [OPTION VALUE]...: judges a posted program by what it does to the stock. It is read by the
// tests' own machine (ppg/NcMachine.h) and cuts needles that share no code with the engine; the part file gives only
// the part, the stock, the tools and the zero. It prints
//
//   tool N: rapid R gouge G left L    the deepest that a rapid move is in the stock, and that any move is in the part,
//                                     and the most that still stands where this tool could reach
//           plunge F bottom Z         the fastest feed straight down into stock, and the lowest tip
//   minutes M                         of the program, with rapid moves at 5 m/min
//   part: most M least L ... share S  the cut stock against the upper side of the part (Misfit in judge/Relief.h), or,
//                                     where the table turns, against its outside as seen from the rotary axis
//   simulation: the same              against the stock that quarrix has simulated
//
// and ends with 1 where a value is beyond its limit. The options, in the unit of the part:
//
//   wanted SHAPE      the shape to be left, in place of the part: a mesh, the solids of a *.job (MillJob.h), or
//                     REGIONS.mrg extrude BOTTOM TOP
//   simulated STL     the simulation's stock
//   tolerance T       for rapid moves, gouges and the comparisons; else 0.05 mm
//   left L            else 0.2 mm
//   share S           of the cells that may differ from the part, as where no tool can reach; else 0.002
//   height X Y Z      the cut stock must be so high there; on both sides of a wall this tells a width
//   word WORD         must be in the program
//   picture OUT.png   the cut stock from above
#include <cstdio>
#include <iterator>
#include <set>
#include <sstream>

#include "CmdTargets/files/FileMan.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/strategies/judge/Bar.h"
#include "cfiles/strategies/judge/Cutting.h"
#include "cfiles/strategies/judge/Shape.h"
#include "lab/mesh.h"
#include "lab/relief.h"
#include "support/files.h"

namespace {

constexpr double kNeedles = 60000, kRoundCell = 0.4, kSimulatedShare = 0.001, kRegionTolerance = 0.005;

struct Trial {
  PartModel part;
  Soup wanted, stock, simulated;
  std::vector<Motion> motions;  // in the part's place and unit
  std::vector<Vec3> heights;
  std::vector<std::string> words;
  double tolerance = 0, left = 0, share = 0.002;
  std::string picture;
  int faults = 0;

  // In the unit of the part.
  double Millimetres(double value) const { return part.IsMetric() ? value : value / 25.4; }
  void Expect(bool holds, const std::string &what) {
    std::printf("%s%s\n", what.c_str(), holds ? "" : " FAULT");
    faults += !holds;
  }
};

void Open(const std::string &path, Trial &trial) {
  Completeness completeness{};
  lab_Check(CFileMan(trial.part).OpenPart(path, {}, completeness), path);
  if (!trial.part.GetStock()) lab_Fail(path + " has no stock");
  trial.tolerance = trial.Millimetres(0.05);
  trial.left = trial.Millimetres(0.2);
  trial.wanted = SoupOf(trial.part.GetPartGeometry());
  const StockRecord &stock = *trial.part.GetStock();
  trial.stock = stock.mesh ? SoupOf(*stock.mesh) : BoxSoup(stock.box);
}

// The zero that holds for all: the last one before the table turns, for the machine keeps it there.
CoordFrame ZeroOf(const PartModel &part) {
  const MopRecord *last = nullptr;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (op->rotation) break;
    last = op.get();
  }
  return last ? part.GetOperationMcs(last) : CoordFrame{};
}

void ReadProgram(const std::string &path, Trial &trial) {
  const std::string text = ReadFile(path);
  std::istringstream stream(text);
  const std::set<std::string> written{std::istream_iterator<std::string>(stream), {}};
  for (const std::string &word : trial.words) trial.Expect(written.contains(word), "word " + word);
  const bool metric = text.find("G21") != text.npos;
  const double unit = metric == trial.part.IsMetric() ? 1 : metric ? 1 / 25.4 : 25.4;
  const CoordFrame zero = ZeroOf(trial.part);
  trial.motions = RunNc(text, {.metric = metric});
  for (Motion &motion : trial.motions) {
    for (Vec3 *point : {&motion.start, &motion.end, &motion.centre}) *point = ToWorld(zero, *point * unit);
    motion.axis = ToWorld(zero.axes, motion.axis);
    motion.state.feed *= unit;
    for (double *height : {&motion.feedFrom, &motion.bottom}) *height = *height * unit + zero.origin.z;
  }
}

const ToolEntry &ToolOf(const PartModel &part, int number) {
  for (const ToolEntry &tool : part.tools) {
    if (Tool_Record(tool).toolNumber == number) return tool;
  }
  lab_Fail(text_Format("the part has no tool %d", number));
}

void ExpectSame(const char *name, const Relief &made, const Relief &other, double share, Trial &trial) {
  const Misfit misfit = Compare(made, other, trial.tolerance);
  trial.Expect(misfit.share <= share, text_Format("%s: most %.4f least %.4f closed %d open %d share %.5f", name,
                                                  misfit.most, misfit.least, misfit.closed, misfit.open, misfit.share));
}

template <class ReliefOfSoup>
void CompareAll(const Relief &left, ReliefOfSoup &&reliefOf, Trial &trial) {
  if (!trial.wanted.empty()) {
    Relief wanted = reliefOf(trial.wanted);
    IgnoreAround(wanted);
    ExpectSame("part", left, wanted, trial.share, trial);
  }
  if (!trial.simulated.empty()) ExpectSame("simulation", left, reliefOf(trial.simulated), kSimulatedShare, trial);
}

// With three axes.

struct ToolWork {
  std::vector<Move> moves;
  double rapid = 0, plunge = 0, bottom = HUGE_VAL;
};

std::map<int, ToolWork> CutStock(const Trial &trial, Needles &stock) {
  std::map<int, ToolWork> works;
  const std::vector<Move> moves = MovesOf(trial.motions, trial.tolerance / 25);
  for (auto first = moves.begin(), last = first; first != moves.end(); first = last) {
    last = std::find_if(first, moves.end(), [&](const Move &move) { return move.tool != first->tool; });
    ToolWork &work = works[first->tool];
    const Cutter cutter(ToolOf(trial.part, first->tool));
    const Measures measures = CutAndMeasure(cutter, {first, last}, trial.tolerance, stock);
    work.rapid = std::max(work.rapid, measures.at("rapid").value);
    work.plunge = std::max(work.plunge, measures.at("plunge").value);
    work.bottom = std::min(work.bottom, measures.at("bottom").value);
    work.moves.insert(work.moves.end(), first, last);
  }
  return works;
}

double MinutesOf(const Trial &trial) {
  constexpr double kRapid = 5000;
  double minutes = 0;
  for (const Move &move : MovesOf(trial.motions, trial.tolerance / 25)) {
    minutes += Distance(move.from, move.to) / (move.feed > 0 ? move.feed : trial.Millimetres(kRapid));
  }
  return minutes;
}

std::string TextOf(const char *name, const Worst &worst) {
  return text_Format(" %s %.4f", name, worst.depth) +
         (worst.depth > 0 ? text_Format(" at (%.3f %.3f %.3f)", worst.where.x, worst.where.y, worst.where.z) : "");
}

void ExpectHeights(double top, Trial &trial) {
  const std::vector<Move> moves = MovesOf(trial.motions, trial.tolerance / 25);
  for (const Vec3 &wanted : trial.heights) {
    Vec3 needle{wanted.x, wanted.y, top};
    for (const Move &move : moves) needle.z = Cutter(ToolOf(trial.part, move.tool)).Lowers(move, needle);
    trial.Expect(std::fabs(needle.z - wanted.z) <= trial.tolerance,
                 text_Format("height at (%g %g): %.4f", wanted.x, wanted.y, needle.z));
  }
}

void JudgeUpright(Trial &trial) {
  BoundingBox box;
  for (const Triangle &corners : trial.stock) box = bbox_Union(box, tri_Box(corners));
  Needles stock(box, Cells::SideFor(box, kNeedles), Needles::Places::Centres);
  LowerTo(trial.stock, 0, stock);
  Owned<Geom> part;  // none for a drawing
  if (!trial.wanted.empty()) part = GeomOf(trial.wanted);
  for (const auto &[number, work] : CutStock(trial, stock)) {
    const ToolEntry &tool = ToolOf(trial.part, number);
    std::string line = text_Format("tool %d: rapid %.4f", number, work.rapid);
    Worst gouge, left;
    if (!trial.wanted.empty() && tool.mill) {
      const WantedShape shape = ShapeOfPart({.kind = "part"}, *part, tool, stock.cells);
      gouge = DeepestGouge(shape, Cutter(tool), work.moves, stock.cells);
      left = MostLeft(shape, Cutter(tool), stock);
      line += TextOf("gouge", gouge) + TextOf("left", left);
    }
    line += text_Format(" plunge %.4g bottom %.4f", work.plunge, work.bottom);
    trial.Expect(std::max(work.rapid, gouge.depth) <= trial.tolerance && left.depth <= trial.left, line);
  }
  std::printf("minutes %.1f\n", MinutesOf(trial));
  ExpectHeights(box.max.z, trial);
  const auto reliefOf = [&](const Soup &solid) { return ReliefOf(solid, stock); };
  CompareAll(ReliefOf(stock, trial.tolerance), reliefOf, trial);
  if (!trial.picture.empty()) lab_Check(PictureOf(stock).Save(trial.picture), trial.picture);
}

// With the table turning.

void JudgeRound(Trial &trial) {
  Bar bar(trial.stock, trial.part.machine.primaryCentre, trial.Millimetres(kRoundCell));
  std::map<int, double> rapid;
  TablePose at;
  for (const Motion &motion : trial.motions) {
    if (motion.kind != Motion::Line) lab_Fail("arcs and holes on a turned part are not judged: " + motion.source);
    const TablePose to{motion.end, motion.table};
    const double cut = bar.Cut(Cutter(ToolOf(trial.part, motion.state.tool)), IsFinite(motion.start) ? at : to, to);
    double &deepest = rapid[motion.state.tool];
    if (motion.state.feed == 0) deepest = std::max(deepest, cut);
    at = to;
  }
  for (const auto &[number, deepest] : rapid)
    trial.Expect(deepest <= trial.tolerance, text_Format("tool %d: rapid %.4f", number, deepest));
  const auto reliefOf = [&](const Soup &solid) { return bar.ReliefOf(solid); };
  CompareAll(bar.Left(), reliefOf, trial);
}

Soup TakeShape(LabArguments &arguments) {
  const std::string path = arguments.Word("SHAPE");
  if (bs_HasExtension(path, ".job")) return SoupOf(*ReadJobFile(path).part);
  if (!bs_HasExtension(path, ".mrg")) return SoupOf(*lab_ReadPart(path));
  MeshJob regions;
  lab_ExtrudeRegions(path, kRegionTolerance, arguments, regions);
  return SoupOf(*regions.geom);
}

void TakeOption(LabArguments &arguments, Trial &trial) {
  if (arguments.Take("wanted"))
    trial.wanted = TakeShape(arguments);
  else if (arguments.Take("simulated"))
    trial.simulated = TakeShape(arguments);
  else if (arguments.Take("tolerance"))
    trial.tolerance = arguments.PositiveNumber("the tolerance");
  else if (arguments.Take("left"))
    trial.left = arguments.PositiveNumber("what may be left");
  else if (arguments.Take("share"))
    trial.share = arguments.PositiveNumber("the share");
  else if (arguments.Take("height"))
    trial.heights.push_back({arguments.Number("X"), arguments.Number("Y"), arguments.Number("Z")});
  else if (arguments.Take("word"))
    trial.words.push_back(arguments.Word("a word"));
  else if (arguments.Take("picture"))
    trial.picture = arguments.Word("OUT.png");
  else
    lab_Fail("there is no option \"" + arguments.Word("an option") + "\"");
}

void JudgeProgram(LabArguments &arguments) {
  const std::string program = arguments.Word("PROGRAM.nc");
  Trial trial;
  Open(arguments.Word("PART.qxp"), trial);
  while (arguments.Left() > 0) TakeOption(arguments, trial);
  bs_SetUnitTolerances(trial.part.IsMetric());
  ReadProgram(program, trial);
  const bool turns = std::ranges::any_of(trial.motions, [](const Motion &motion) { return motion.table != 0; });
  if (turns) {
    JudgeRound(trial);
  } else {
    JudgeUpright(trial);
  }
  if (trial.faults > 0) throw LabVerdict(program + " does not cut the part");
}

const LabVerb kVerb{"nc", "PROGRAM.nc PART.qxp [OPTION VALUE]...",
                    "cuts the stock of a part with a posted program, and tells gouges, rapid moves through material "
                    "and what is left; tests/lab/nc.cpp has the options",
                    JudgeProgram};

}  // namespace
