/*
 * Runs a chain of verbs on one toolpath that is read once and kept in memory. The verbs run in the
 * order given, so each sees what those before it left. The time and the box are measured on a copy
 * in which drilling cycles are spelled out as moves, and the toolpath itself keeps its cycles for
 * what follows. A last word that is no verb names the file to write and ends the run.
 */
#include "lab/cl.h"

#include <cstdio>
#include <map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clscycle.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/ClsArc.h"
#include "cfiles/toolpath/edit/clsreverse.h"
#include "cfiles/toolpath/edit/clstransform.h"
#include "cfiles/toolpath/files/clsaptwords.h"
#include "lab/lab.h"

namespace {

std::string Text(const Vec3 &point) {
  return text_Fixed(point.x) + " " + text_Fixed(point.y) + " " + text_Fixed(point.z);
}

// As a plain drilling cycle runs: down at its feed, all else at rapid.
void AddHole(const ClsCycle &cycle, const Vec3 &top, bool metric, ClsToolpath &toolpath) {
  // The height of the last position written so far goes into the moves, or nothing when the hole
  // comes first. With the top at 0, a clearance of 2 and a depth of 5, above lies at 2 and bottom
  // at -5.
  const ClsRecord *last = cls_LastPositionRecord(toolpath);
  const auto [over, above, bottom] = cls_HoleMoves(cycle, top, last ? std::optional(last->position().z) : std::nullopt);
  cls_AddLinkGoto(FeedClass::Transfer, over, toolpath);
  cls_AddGoto(above, toolpath);
  // The link move set the transfer class, so the cut class has to come back ahead of the plunge.
  cls_AddMotionType(MotionCode::Cut, toolpath);
  if (cycle.feed > 0) cls_AddFeedrate(cycle.feed, cls_FeedUnitWord(metric), toolpath);
  cls_AddGoto(bottom, toolpath);
  cls_AddLinkGoto(FeedClass::Transfer, above, toolpath);
}

// The engine measures only the way to the top of a hole. This copy has the moves in it, so that they count too.
Owned<ClsToolpath> WithHolesDrilled(const ClsToolpath &toolpath) {
  Owned<ClsToolpath> drilled = MakeOwned<ClsToolpath>();
  drilled->msys = toolpath.msys;
  // Asked of the source, as the copy has no MODE record yet.
  const bool metric = lab_IsMetric(toolpath);
  ClsModes modes;
  for (const ClsRecord &record : toolpath.records) {
    // Has to come before the test below, as it brings the block and the speeds up to this record.
    // A position inside a cycle is a hole; other records, the cycle's own line included, are
    // copied as they are.
    modes.Note(record);
    if (record.kind != ClsKind::Goto || !modes.InCycle()) {
      cls_AddCopy(record, *drilled);
      continue;
    }
    const std::optional<ClsCycle> cycle = cls_CycleOpenedBy(*modes.block[0]);
    if (!cycle) lab_Fail("the depth of CYCLE/" + modes.block[0]->keyword().text + " is not known");
    AddHole(*cycle, record.position(), metric, *drilled);
    // AddHole ends in the transfer class, perhaps with the cycle's feed, so the cut class and the
    // last noted speed are put back for the moves that follow.
    cls_AddMotionType(MotionCode::Cut, *drilled);
    if (modes.speeds.back()) cls_AddCopy(*modes.speeds.back(), *drilled);
  }
  return drilled;
}

// RAPID fills one of the four rates and CUT the other three. A feed that the program names comes
// before CUT: 2 inches at FEDRAT/IPM,10 take 0.2 minutes even with a CUT of 1.
void Time(LabArguments &arguments, ClsToolpath &toolpath) {
  const double cut = arguments.PositiveNumber("CUT"), rapid = arguments.PositiveNumber("RAPID");
  double minutes = 0;
  lab_Check(
      cls_EstimateMachiningTime(lab_IsMetric(toolpath), {cut, cut, rapid, cut}, *WithHolesDrilled(toolpath), minutes),
      "time");
  std::puts(text_Fixed(minutes).c_str());
}

void Box(LabArguments &, ClsToolpath &toolpath) {
  BoundingBox box;
  lab_Check(cls_GetBoundingBox(*WithHolesDrilled(toolpath), box), "box");
  std::puts((Text(box.min) + " " + Text(box.max)).c_str());
}

void Steps(LabArguments &, ClsToolpath &toolpath) {
  CLSStepper stepper = CLSStepper_Create(toolpath);
  for (Vec3 point; CLSStepper_NextPoint(stepper, point);) std::puts(Text(point).c_str());
  // The loop ends in the same way at the last point and on a failure; the status tells which it
  // was.
  lab_Check(stepper.status, "steps");
}

void Reverse(LabArguments &, ClsToolpath &toolpath) { cls_ReverseToolpath(toolpath); }

void Mirror(LabArguments &arguments, ClsToolpath &toolpath) {
  const std::string axis = arguments.Word("X, Y or Z");
  if (axis != "X" && axis != "Y" && axis != "Z") lab_Fail("mirror takes X, Y or Z, not \"" + axis + "\"");
  // The axis named is the one whose sign changes, so X mirrors in the YZ plane.
  cls_Mirror(toolpath, axis == "X" ? MirrorPlane::YZ : axis == "Y" ? MirrorPlane::XZ : MirrorPlane::XY, {});
}

void Rotate(LabArguments &arguments, ClsToolpath &toolpath) {
  cls_Rotate(toolpath, {}, kAxisZ, arguments.Number("DEGREES") * kRadiansPerDegree);
}

void Scale(LabArguments &arguments, ClsToolpath &toolpath) {
  const double factor = arguments.PositiveNumber("FACTOR");
  lab_Check(cls_Scale(toolpath, {factor, factor, factor}), "scale");
}

void FitArcs(LabArguments &arguments, ClsToolpath &toolpath) {
  lab_Check(ClsArc_FitByPlanes(ClsArc_ParamsFor(arguments.PositiveNumber("TOLERANCE")), toolpath), "fitarcs");
}

struct ClVerb {
  void (*run)(LabArguments &, ClsToolpath &);
  bool prints = false;
};

void RunCl(LabArguments &arguments) {
  const std::map<std::string, ClVerb> verbs = {{"time", {Time, true}}, {"box", {Box, true}},  {"steps", {Steps, true}},
                                               {"reverse", {Reverse}}, {"mirror", {Mirror}},  {"rotate", {Rotate}},
                                               {"scale", {Scale}},     {"fitarcs", {FitArcs}}};
  const Owned<ClsToolpath> toolpath = lab_ReadToolpath(arguments.Word("IN"));
  // The unit is known once the file is read, and the tolerances have to fit it before a verb runs.
  bs_SetUnitTolerances(lab_IsMetric(*toolpath));
  // Each verb sets printed anew: box may end the run, but box followed by reverse still needs an
  // OUT.
  for (bool printed = false; !printed || arguments.Left() > 0;) {
    const std::string word = arguments.Word("OUT");
    const auto verb = verbs.find(word);
    // With words left, an unknown word is a misspelt verb; as the last one it is taken for the
    // output file.
    if (verb == verbs.end() && arguments.Left() > 0) lab_Fail("cl has no verb \"" + word + "\"");
    if (verb == verbs.end()) return lab_WriteToolpath(*toolpath, word);
    verb->second.run(arguments, *toolpath);
    printed = verb->second.prints;
  }
}

const LabVerb kVerb{
    "cl", "IN [VERB ...] OUT",
    "works on a toolpath. IN is CL text (*.cls) or G-code; OUT is *.cls, *.prn (desktop mill) or *.svg, and not\n"
    "    needed after a verb that prints. Verbs: time CUT RAPID, box, steps, reverse, mirror X|Y|Z,\n"
    "    rotate DEGREES, scale FACTOR, fitarcs TOLERANCE",
    RunCl};

}  // namespace
