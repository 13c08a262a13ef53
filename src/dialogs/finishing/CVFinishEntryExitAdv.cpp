/*
 * Builds the Entry/Exit tab: a host page with the link settings, on which an entry page and an
 * exit page are placed. These two share a base that joins a lead motion with a vertical move, and
 * pass it their own fields, control numbers and pictures. The block stores the vertical move as a
 * kind and a distance, while the page shows a single number. The caller's choice about other leads
 * reaches both pages.
 */
#include "dialogs/finishing/CVFinishEntryExitAdv.h"

#include "dialogs/CChildPropertyPage.h"
#include "dialogs/PageSet.h"
#include "dialogs/groups/leads.h"

namespace {

class CVFinishEntryExitAdv : public CChildPropertyPage {
 public:
  static constexpr int kPlaceholder = 1547;

  CVFinishEntryExitAdv() : CChildPropertyPage(tr("Entry/Exit")) {}

 private:
  Dialog Describe() override { return {{{{{}, {{Placeholder(kPlaceholder)}}}, links.Describe({})}}}; }

  CutTransfer links{*this};
};

// A lead, and a vertical move beyond it. A distance of 0 is stored as no such move.
class VerticalLeadPage : public OperationPage {
 protected:
  VerticalLeadPage(const QString &tabTitle, const LeadMotion::Fields &fields, int linearPicture, int radialPicture,
                   OtherLeads others)
      : OperationPage(tabTitle),
        replacesOthers(others == OtherLeads::Replaced),
        motion(*this, fields, {LeadKind::Ramp, LeadKind::VerticalArc, linearPicture, radialPicture, replacesOthers}) {}

  Tie<EntryExit> VerticalTie(Approach EntryExit::*kind, double EntryExit::*distance) {
    return {[=, this](const EntryExit &block) {
              // Under Replaced, any kind but None lends its distance, so another kind with a
              // distance of 5 is shown as 5 and saved as vertical with 5.
              const bool counts = replacesOthers ? block.*kind != Approach::None : block.*kind == Approach::Vertical;
              verticalDistance = counts ? block.*distance : 0;
            },
            [=, this](EntryExit &block) {
              // The kind follows from the number alone: 0 gives None, while 2.5 and -2.5 both give
              // Vertical.
              block.*kind = verticalDistance != 0 ? Approach::Vertical : Approach::None;
              block.*distance = verticalDistance;
            }};
  }

  Group VerticalGroup(const QString &name, int id, int spinId) {
    return {name, {{Label(tr("Vertical Dist (D):")), Number(id, verticalDistance).Spin(LeadLengthSpin(spinId))}}};
  }

  // Has to stand before `motion`, whose initializer reads it: members are initialized in the order
  // of their declaration.
  const bool replacesOthers;
  LeadMotion motion;
  double verticalDistance = 0;
};

class CVFinishEntry : public VerticalLeadPage {
 public:
  explicit CVFinishEntry(OtherLeads others) : VerticalLeadPage(tr("Entry"), LeadMotion::kEngage, 514, 515, others) {}

 private:
  Ties<EntryExit> EntryExitTies() override {
    return {VerticalTie(&EntryExit::approachMode, &EntryExit::approachOffset)};
  }
  Dialog Describe() override {
    return {{{VerticalGroup(tr("Approach Motion "), 1069, 1475), motion.Describe(tr("Engage Motion"))}}};
  }
};

class CVFinishExit : public VerticalLeadPage {
 public:
  explicit CVFinishExit(OtherLeads others) : VerticalLeadPage(tr("Exit"), LeadMotion::kRetract, 516, 517, others) {}

 private:
  Ties<EntryExit> EntryExitTies() override {
    return {VerticalTie(&EntryExit::departureMode, &EntryExit::departureOffset)};
  }
  Dialog Describe() override {
    return {{{motion.Describe(tr("Retract Motion")), VerticalGroup(tr("Departure Motion "), 1535, 1539)}}};
  }
};

}  // namespace

void AddFinishEntryExitPages(PageSet &pages, OtherLeads others) {
  pages.AddNested<CVFinishEntryExitAdv, CVFinishEntry, CVFinishExit>(others);
}
