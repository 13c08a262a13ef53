/*
 * Turns the placeholders between passes into real links, and puts an entry before the first cut
 * and an exit behind the last. passlink_AddLinks walks the toolpath from front to back and hands
 * one link at a time to a Linker, which writes either one direct move or a retract, a crossing and
 * an engage. The Linker carries its clearance height and the cut stock from link to link, so the
 * links must come in toolpath order. A failure or abort leaves the edits already made.
 */
#include "cfiles/passes/links/pathoutput.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/machining/RapidBend.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/links/Leads.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

// The negated comparison also refuses a NaN tolerance, which `<= 0` would let through.
Status Check(const LinkRules &rules, const ClsToolpath &toolpath) {
  return toolpath.records.empty() || !(rules.chordTolerance > 0) ? Status::BadArgument : Status::Ok;
}

Status PlanLeadAt(const LinkRules &rules, LeadRole role, const ClsMoveEnd &end, std::optional<LeadSide> side,
                  Lead &lead) {
  // A given side wins over the flag. Links between passes give none, so their leads follow the
  // flags of their own records.
  const LeadSide flagged = end.record->flags & kClsLeadToLeft ? LeadSide::Left : LeadSide::Right;
  return passlink_PlanLead(rules, {role, end.point, end.direction}, side.value_or(flagged), lead);
}

// Whether the linker has to replace a link. The exit and entry that a strategy has given its passes are of the same
// classes, but have markers of their own, and stay.
bool IsPlaceholder(const ClsLink &link) {
  // Replace reads both end records without a test, so a link that lacks either must be turned away
  // here.
  return link.retractMarker->IsMarker(MotionCode::Retract) && link.retractStart.record && link.engageEnd.record;
}

// What stands of the stock while a toolpath is being linked.
class StockAtLink {
 public:
  StockAtLink(const LinkRules &rules, const ClsToolpath &toolpath)
      : stock(*rules.standing),
        tool(standing_ToolOf(*rules.tool)),
        cutter(TPOS_FigureOf(*rules.tool), stock),
        stepper(CLSStepper_Create(toolpath)) {}

  // Up to this position.
  void Cut(const ClsRecord &last) {
    // The stepper stays on `last` and the next call goes on from there. A record that it has
    // already passed would not be met again, and the loop would cut on to the end of the path.
    for (Vec3 tip; stepper.current.record != &last && CLSStepper_NextPoint(stepper, tip);) cutter.GoTo(tip);
    cutter.Lift();
  }
  // The lowest tip at which a rapid move between the two places clears the stock.
  double LowestTip(const Vec3 &from, const Vec3 &to) const {
    return rapid_HighestOn(from, to,
                           [&](const Vec3 &a, const Vec3 &b) { return standing_LowestTip(stock, tool, a, b); });
  }

 private:
  // Must stand before the cutter, which is constructed from it: members are initialised in the
  // order of declaration.
  StandingStock stock;
  const StandingTool tool;
  StandingCutter cutter;
  CLSStepper stepper;
};

class Linker {
 public:
  Linker(const LinkRules &linkRules, ClsToolpath &linked)
      : rules(linkRules), toolpath(linked), clearanceHeight(linkRules.transferHeight) {
    if (Skims() && rules.standing) stock.emplace(rules, linked);
  }

  Status Replace(const ClsLink &link) {
    // Comes before any height is sought, because LowestTip answers for the stock as it stands at
    // that moment.
    if (stock) stock->Cut(*link.retractStart.record);
    const Vec3 &from = link.retractStart.point, &to = link.engageEnd.point;
    double peak = -DBL_MAX;
    if (Skims()) QX_TRY(passlink_MaxHeightAlongLine(to, from, *rules.projector, peak));
    if (!IsDirect(from, to, peak)) return ReplaceByTransfer(link, peak);
    // Across at the higher of the two; the next pass begins with its own first position.
    ClsRecord *cursor = Delete(link);
    // From z -5 to z -8 the tool crosses at -5 and then goes down. From -8 to -5 it first rises to
    // -5 above its start.
    return cls_InsertGotoAfter(to.z <= from.z ? Vec3{to.x, to.y, from.z} : Vec3{from.x, from.y, to.z}, toolpath,
                               cursor);
  }

 private:
  bool Skims() const { return rules.block.linkMode == LinkMode::Skim && rules.projector; }

  static bool Clears(const Vec3 &from, const Vec3 &to, double peak) {
    return std::min(from.z, to.z) + kPointTolerance > peak;
  }

  bool IsDirect(const Vec3 &from, const Vec3 &to, double peak) const {
    // With stepsDown a lower target is replaced by `from`, for the tool crosses at that height:
    // from -5 to -8 over a peak of -6 is then clear, though -8 lies below the peak. The passes
    // must also be less than a tool diameter apart.
    return Skims() && rules.allowDirect && Clears(from, rules.stepsDown && to.z < from.z ? from : to, peak) &&
           DistanceXY(from, to) < 2 * rules.projector->projection->tool->radius;
  }

  ClsRecord *Delete(const ClsLink &link) {
    return cls_DeleteRecords(*link.retractMarker, *link.engageEnd.record, toolpath);
  }

  Status ReplaceByTransfer(const ClsLink &link, double peak) {
    Lead exit, entry;
    // Both leads are planned before Delete, which takes out the record whose flags decide the side
    // of the entry.
    QX_TRY(PlanLeadAt(rules, LeadRole::Retract, link.retractStart, std::nullopt, exit));
    QX_TRY(PlanLeadAt(rules, LeadRole::Engage, link.engageEnd, std::nullopt, entry));
    for (const Lead *lead : {&exit, &entry}) {
      // Only a lead with an upright part raises the height for later links. The far end of any
      // other counts for this link alone, in the maximum below.
      if (!lead->upright.empty()) clearanceHeight = std::max(clearanceHeight, lead->FarEnd().z);
    }
    double height = clearanceHeight;
    if (Skims()) QX_TRY(FindSkimHeight(exit, entry, peak, height));
    height = std::max({height, exit.FarEnd().z, entry.FarEnd().z});
    ClsRecord *cursor = Delete(link);
    QX_TRY(passlink_WriteRetract(exit, height, toolpath, cursor));
    return passlink_WriteEngage(entry, height, toolpath, cursor);
  }

  // `peak` is that between the passes; but the tool crosses between the far ends of their leads.
  Status FindSkimHeight(const Lead &exit, const Lead &entry, double peak, double &height) const {
    const Vec3 &from = exit.point, &to = entry.point;
    const MachiningTolerances &tolerances = rules.projector->projection->tolerances;
    // With nothing in the way the higher pass end becomes the peak, so that the clearance is
    // measured from there.
    if (Clears(from, to, peak)) peak = std::max(from.z, to.z);
    // If neither lead shifts its end in XY, the line that Replace has measured is the one crossed.
    if (InXY(exit.FarEnd()) != InXY(from) || InXY(entry.FarEnd()) != InXY(to)) {
      double crossed = -DBL_MAX;
      QX_TRY(passlink_MaxHeightAlongLine(exit.FarEnd(), entry.FarEnd(), *rules.projector, crossed));
      peak = std::max(peak, crossed);
    }
    QX_TRY(passlink_RaiseOverBend(exit.FarEnd(), entry.FarEnd(), *rules.projector, peak));
    const double clearance = passlink_LinkClearance(rules.block, tolerances.intol, tolerances.outol);
    // The incoming height caps the clearance but not the peak. With a clearance of 1 and a cap of
    // 25, a peak of 3 gives 4, one of 24.5 gives 25 and one of 26 gives 26, if the pass ends and
    // lowestSkim are lower.
    height = std::max({std::min(peak + clearance, height), peak, from.z, to.z, rules.lowestSkim});
    if (stock) {
      // At most half the tool radius: a clearance of 5 with a radius of 6 gives 3. The result may
      // lift the link above the cap.
      const double overStock = std::min(clearance, rules.tool->radius / 2);
      height = std::max(height, stock->LowestTip(exit.FarEnd(), entry.FarEnd()) + overStock);
    }
    return Status::Ok;
  }

  const LinkRules &rules;
  ClsToolpath &toolpath;
  double clearanceHeight;  // an approach or departure above it raises it for good
  std::optional<StockAtLink> stock;
};

}  // namespace

double passlink_LinkClearance(const MopEntryExitParams &block, double intol, double outol) {
  // Without a value above 0 the tolerance that is larger in size counts: -0.03 and 0.05 give 0.05.
  return block.linkClearance > 0 ? block.linkClearance : std::max(std::abs(intol), std::abs(outol));
}

void passlink_AddRetractTransferEngage(Vec3 from, Vec3 to, double transferHeight, ClsToolpath &toolpath) {
  if (DistanceXY(from, to) <= kPointTolerance) return;
  cls_AddLinkGoto(FeedClass::Retract, {from.x, from.y, transferHeight}, toolpath);
  cls_AddLinkGoto(FeedClass::Transfer, {to.x, to.y, transferHeight}, toolpath);
  cls_AddLinkGoto(FeedClass::Engage, to, toolpath);
}

Status passlink_AddLinks(const LinkRules &rules, ClsToolpath &toolpath) {
  QX_TRY(Check(rules, toolpath));
  Linker linker(rules, toolpath);
  ClsRecord *cursor = nullptr;
  while (const std::optional<ClsLink> link = cls_FindLinkMoves(toolpath, cursor)) {
    if (appsup_CheckAbort()) return Status::Aborted;
    if (IsPlaceholder(*link)) QX_TRY(linker.Replace(*link));
  }
  return Status::Ok;
}

Status passlink_AddInitialEntry(const LinkRules &rules, ClsToolpath &toolpath) {
  QX_TRY(Check(rules, toolpath));
  ClsMoveEnd start;
  QX_TRY(cls_GetFirstMove(toolpath, start));
  ClsRecord *cursor = cls_FindMotionStart(toolpath);
  if (!cursor) return Status::NoValidData;
  Lead lead;
  QX_TRY(PlanLeadAt(rules, LeadRole::Engage, start, rules.side, lead));
  return passlink_WriteEngage(lead, std::max(rules.transferHeight, lead.FarEnd().z), toolpath, cursor);
}

Status passlink_AddFinalExit(const LinkRules &rules, ClsToolpath &toolpath) {
  QX_TRY(Check(rules, toolpath));
  ClsMoveEnd end;
  QX_TRY(cls_GetLastMove(toolpath, end));
  Lead lead;
  QX_TRY(PlanLeadAt(rules, LeadRole::Retract, end, rules.side, lead));
  ClsRecord *cursor = bslist_GetLast(toolpath.records);
  return passlink_WriteRetract(lead, std::max(rules.transferHeight, lead.FarEnd().z), toolpath, cursor);
}

Status passlink_AddAllLinks(const LinkRules &rules, ClsToolpath &toolpath) {
  QX_TRY(passlink_AddLinks(rules, toolpath));
  QX_TRY(passlink_AddInitialEntry(rules, toolpath));
  return passlink_AddFinalExit(rules, toolpath);
}

Status passlink_LinkToolpath(Projection &projection, LinkRules rules, ClsToolpath &toolpath) {
  Owned<LineProjector> projector;
  QX_TRY(passlink_CreateProjector(projection, projector));
  // `rules` is a copy, so the pointer to this local projector does not reach the caller's rules.
  rules.projector = projector.get();
  rules.chordTolerance = passlink_Margin(projection.tolerances);
  return passlink_AddAllLinks(rules, toolpath);
}
