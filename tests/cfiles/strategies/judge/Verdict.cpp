/*
 * Turns the statements of each operation into limits, simulates its cut and lists as faults what
 * breaks them. Judge first reads the checks of all operations, because one chord height and one
 * needle size serve the whole job. It then takes the operations in order on a single block of
 * needles, so each finds the stock as those before it left it. JudgeCut cuts, measures, compares
 * with the wanted shape and only then holds the measures against the limits; operations on a
 * fourth axis go through JudgeRadially instead.
 */
#include "cfiles/strategies/judge/Verdict.h"

#include "VRONI/distances.h"
#include "cfiles/strategies/judge/Compensation.h"
#include "cfiles/strategies/judge/OnPart.h"
#include "cfiles/strategies/judge/Radial.h"
#include "cfiles/trace/TraceEdit.h"

namespace {

// The second number is both the width of `=` and the slack given to feeds and to the height above
// the stock.
constexpr double kUsualNeedles = 30000, kEqualWithin = 1e-3;

struct Expectation {
  std::string name, relation;
  std::optional<double> value;  // none: the tolerance
};

// What the statements of an operation ask.
struct Checks {
  ShapeSpec shape;
  Status status = Status::Ok;
  std::vector<Expectation> expectations;
  std::vector<std::string> remarks;
  std::optional<double> cell;

  // The cut block gives the allowance and tolerance first, and the statements are read last so
  // that they override them.
  Checks(const JobOperation &operation, const MillJob &job) {
    const MopRecord &op = *operation.record;
    if (op.strategy) {
      const MopCutParams &cut = op.strategy->cut;
      shape.allowance = cut.stock;
      // Never less than intol: 0.01 with an outtol of 0.03 gives 0.02, but with an outtol of 0 it
      // stays 0.01.
      shape.tolerance = std::max(cut.intol, (cut.intol + cut.outtol) / 2);
      if (job.part && op.regions->traces.empty()) shape.kind = "part";
    }
    if (!(shape.tolerance > 0)) shape.tolerance = job.metric ? 0.01 : 0.0004;
    for (const std::string &line : operation.checks) Read(Words(line));
  }

  bool Asks(std::string_view name) const { return std::ranges::count(expectations, name, &Expectation::name) > 0; }

 private:
  void Read(Words words) {
    if (words.Take("shape")) ReadShape(words);
    if (words.Take("expect")) ReadExpectation(words);
    if (words.Take("cell")) cell = words.Number();
    words.End();
  }

  void ReadShape(Words &words) {
    shape.kind = words.Word();
    if (shape.kind != "part") shape.floor = words.Number();
    shape.top = words.Named("top");
    // What the statement does not name keeps its value from the cut block.
    shape.allowance = words.Named("allowance").value_or(shape.allowance);
    shape.tolerance = words.Named("tolerance").value_or(shape.tolerance);
  }

  void ReadExpectation(Words &words) {
    if (const std::optional<double> number = words.Named("status")) {
      status = static_cast<Status>(static_cast<int>(*number));
      return;
    }
    if (words.Take("remark")) return remarks.push_back(words.Rest());
    // Braces evaluate from left to right, so the name is read before the relation.
    Expectation expectation{words.Word(), words.Word()};
    // The word `tolerance` leaves the value empty, and Expect then works out the limit from the
    // shape.
    if (!words.Take("tolerance")) expectation.value = words.Number();
    expectations.push_back(expectation);
  }
};

std::string TextOf(const Measure &measure) {
  const std::string value = text_Format("%.4g", measure.value);
  if (!measure.where || measure.value == 0) return value;
  return value + text_Format(" at (%.3f %.3f %.3f)", measure.where->x, measure.where->y, measure.where->z);
}

// Both inequalities are exact; a caller that wants slack puts it into the limit.
bool Holds(double value, const std::string &relation, double limit) {
  if (relation == "<=") return value <= limit;
  if (relation == ">=") return value >= limit;
  if (relation != "=") Words::Fail("there is no relation \"" + relation + "\"");
  return std::abs(value - limit) <= kEqualWithin;
}

void Expect(const Expectation &expected, const ShapeSpec &shape, Verdict &verdict) {
  // Looked up before the brackets are used, since those would add a missing measure as a new entry
  // and the expectation would be held against that.
  if (!verdict.measures.contains(expected.name)) Words::Fail("nothing measures \"" + expected.name + "\" here");
  const Measure &measure = verdict.measures[expected.name];
  // The judge's own chords, of the curves and of the moves.
  const double limit = expected.value.value_or(shape.tolerance + 2 * shape.Sagitta());
  if (Holds(measure.value, expected.relation, limit)) return;
  verdict.faults.push_back(expected.name + " is " + TextOf(measure) + ", not " + expected.relation +
                           text_Format(" %.4g", limit));
}

// The types whose plunges are held to the engage feed; for others JudgeCut sets no limit.
bool HasPlanarCuts(const MopRecord &op) {
  using enum MopType;
  return std::ranges::count(std::initializer_list{Facing, Pocketing, AdvancedPocketing, Profiling, AdvancedProfiling,
                                                  ReMachining, Engraving, HolePocketing, ThreadMilling},
                            op.type) > 0;
}

// A usual limit is dropped when nothing measured it or when a statement asks for the same name.
// The statements' own expectations are not dropped, so one that names a missing measure fails.
void ExpectAll(std::initializer_list<Expectation> always, const Checks &checks, Verdict &verdict) {
  for (const Expectation &expected : always) {
    if (verdict.measures.contains(expected.name) && !checks.Asks(expected.name))
      Expect(expected, checks.shape, verdict);
  }
  for (const Expectation &expected : checks.expectations) Expect(expected, checks.shape, verdict);
}

// The part may reach beyond the stock, and so may the moves.
Cells CellsAround(const Needles &stock, std::span<const Move> moves) {
  BoundingBox box = stock.cells.box;
  for (const Move &move : moves) bbox_AddPoint(box, move.to);
  // Never finer than the needles. Where the moves reach far beyond the stock, the cells grow so
  // that there are about four times as many as needles at most.
  return {box, std::max(stock.cells.size, Cells::SideFor(box, 4.0 * stock.cells.Count()))};
}

// Of the tips below the stock's top, seen from above.
Worst FarthestOutside(const MopRegions &regions, std::span<const Move> moves, double top) {
  TraceList boundaries;
  for (const Trace *region : regions) trace_AppendToList(trace_Copy(*region), boundaries);
  const CurveDistance distance(boundaries);
  Worst worst;
  for (const Move &move : moves) {
    // The start is left out because it is the end of the move before.
    for (const Vec3 &tip : {Midpoint(move.from, move.to), move.to}) {
      // A tip level with the stock's top or above it may be anywhere.
      if (tip.z < top && !IsInRegion(tip, boundaries)) worst.Take(distance(tip), tip);
    }
  }
  return worst;
}

// Adds to the measures of the cut those that need the wanted shape. The stock must have been cut
// by this operation already, as what is left is read from its needles.
void Compare(const MillJob &job, const MopRecord &op, const Checks &checks, std::span<const Move> moves,
             const Needles &stock, Measures &measures) {
  const Cutter cutter(*op.tool);
  const Cells cells = CellsAround(stock, moves);
  const bool ofPart = checks.shape.kind == "part";
  if (ofPart && !job.part) Words::Fail("the job has no part");
  const WantedShape shape = ofPart ? ShapeOfPart(checks.shape, *job.part, *op.tool, cells)
                                   : ShapeOfRegions(checks.shape, op.regions->traces, cutter, cells);
  const auto measureOf = [](const Worst &worst) { return Measure{worst.depth, worst.where}; };
  measures["gouge"] = measureOf(DeepestGouge(shape, cutter, moves, cells));
  // A path without compensation gets no `worn`, so ExpectAll passes over the usual limit for it.
  if (std::ranges::any_of(moves, &Move::compensation))
    measures["worn"] = measureOf(DeepestWhenWorn(shape, checks.shape, cutter, op.feeds->cutFeed, moves, cells));
  if (ofPart && op.tool->mill) MeasureOnPart(checks.shape, *job.part, *op.tool->mill, moves, measures);
  if (checks.Asks("outside")) {
    measures["outside"] = measureOf(FarthestOutside(op.regions->traces, moves, stock.cells.box.max.z));
  }
  // This and the two below drop the tool at the shape's places, so they are measured only for a
  // statement that asks.
  if (checks.Asks("left")) measures["left"] = measureOf(MostLeft(shape, cutter, stock));
  if (ofPart && checks.Asks("ontop"))
    measures["ontop"] = measureOf(MostLeft(OverPartOnly(shape, *job.part), cutter, stock));
  if (ofPart && op.tool->mill && checks.Asks("onlevel")) {
    const WantedShape onLevel = OnLevelFacesOnly(shape, checks.shape.allowance, *op.tool->mill, *job.part);
    measures["onlevel"] = measureOf(MostLeft(onLevel, cutter, stock));
  }
}

void ExpectRemarks(const std::vector<std::string> &expected, const std::string &said, Verdict &verdict) {
  for (const std::string &words : expected) {
    // The words may stand anywhere within the text of the remarks; `none` holds only if that text
    // is empty.
    const bool isSo = words == "none" ? said.empty() : said.find(words) != said.npos;
    if (!isSo) verdict.faults.push_back("no remark says \"" + words + "\", but: " + said);
  }
}

Verdict JudgeCut(const MillJob &job, const MopRecord &op, const Checks &checks, std::span<const Move> moves,
                 const std::string &said, Needles &stock) {
  // Without moves nothing is cut or measured, and the statements' expectations are not looked at.
  if (moves.empty()) return {.faults = {"the tool does not move"}};
  // This cuts the stock as well as measuring, so it must come before Compare.
  Verdict verdict{CutAndMeasure(Cutter(*op.tool), moves, checks.shape.tolerance, stock)};
  if (!checks.shape.kind.empty()) Compare(job, op, checks, moves, stock, verdict.measures);
  // Taking the measure away also drops its usual limit. A statement that still asks for `worn`
  // then fails for want of a measure.
  if (said.find("without room for a lead") != said.npos) verdict.measures.erase("worn");  // bare walls, as it says
  const double aboveStock = stock.cells.box.max.z + kEqualWithin;
  // An infinite limit always holds, which is how operations without feeds, or of other types, go
  // unchecked here and below.
  const double engage = HasPlanarCuts(op) && op.feeds ? op.feeds->engageFeed + kEqualWithin : HUGE_VAL;
  const double cut = op.strategy && op.feeds ? op.feeds->cutFeed + kEqualWithin : HUGE_VAL;
  ExpectAll({{"rapid", "<="},
             {"gouge", "<="},
             {"worn", "<="},
             {"sunk", "<=", 0},
             {"plunge", "<=", engage},
             {"fastest", "<=", cut},
             {"end", ">=", aboveStock}},
            checks, verdict);
  return verdict;
}

Verdict JudgeRadially(const MillJob &job, int operation, const Checks &checks) {
  Verdict verdict{MeasureRadially(job, operation, checks.shape)};
  ExpectAll({{"sunk", "<=", 0}, {"lean", "<=", kEqualWithin}, {"clear", ">=", 0}}, checks, verdict);
  return verdict;
}

// A failure that was expected gives a verdict without faults or measures.
Verdict JudgeStatus(Status status, Status expected) {
  if (status == expected) return {};
  return {.faults = {text_Format("the status is %d, not %d", static_cast<int>(status), static_cast<int>(expected))}};
}

}  // namespace

std::vector<Verdict> Judge(const MillJob &job) {
  const MillJob &written = job.AsWritten();
  std::vector<Checks> checks;
  double sagitta = HUGE_VAL;
  std::optional<double> cell;
  for (const JobOperation &operation : written.operations) {
    checks.emplace_back(operation, written);
    // The moves are made once for all operations, so the finest tolerance sets how closely curves
    // are followed.
    sagitta = std::min(sagitta, checks.back().shape.Sagitta());
    // With several `cell` statements the last one counts.
    if (checks.back().cell) cell = checks.back().cell;
  }
  const std::vector<Move> moves = MovesOf(job, sagitta);
  const BoundingBox box = moves.empty() ? BoundingBox{{}, {}} : StockBoxOf(written, moves);
  // This block is shared by the whole loop below and is not renewed between operations.
  Needles stock(box, cell.value_or(Cells::SideFor(box, kUsualNeedles)));
  ShapeAsStock(written, stock);

  std::vector<Verdict> verdicts;
  for (int i = 0; i < std::ssize(checks); ++i) {
    // The geometry comes from the job as written, but status and remarks from the job that was
    // computed.
    const MopRecord &op = *written.operations[i].record;
    const Status status = job.operations[i].status;
    // A success where a failure was expected is not cut either; JudgeStatus reports the mismatch.
    const bool cuts = status == Status::Ok && checks[i].status == Status::Ok && op.tool;
    // A binary search, which needs the moves in order of their operations. An operation without
    // moves gets an empty span.
    const std::span<const Move> own = std::ranges::equal_range(moves, i, {}, &Move::operation);
    const std::string said = remarks_Text(job.operations[i].remarks);
    if (!cuts) {
      verdicts.push_back(JudgeStatus(status, checks[i].status));
    } else {
      verdicts.push_back(mop_IsFourthAxis(op) ? JudgeRadially(job, i, checks[i])
                                              : JudgeCut(written, op, checks[i], own, said, stock));
    }
    ExpectRemarks(checks[i].remarks, said, verdicts.back());
    // The verdict on the failed operation is kept and those after it get none, so there can be
    // fewer verdicts than operations.
    if (status != Status::Ok) break;
  }
  return verdicts;
}

std::string TextOf(const Measures &measures) {
  std::string text;
  for (const auto &[name, measure] : measures) text += (text.empty() ? "" : ", ") + name + " " + TextOf(measure);
  return text;
}
