/*
 * Implements the cut level page and the entry and exit pages that several sheets share. The level
 * page shows extra controls by the bits its derived classes pass in. Entry and exit each pair a
 * lead with a straight line at an angle, and share a base class for the line's controls. The
 * line's direction option is not stored: it is worked out from the angle on loading, and sets the
 * angle when clicked. The two differ in what they save when the line has no length.
 */
#include "dialogs/planar/pages.h"

#include <cmath>

#include "dialogs/CChildPropertyPage.h"
#include "dialogs/groups/leads.h"

// Both values are tied whatever the extras, so a sheet without the island box still carries its
// value through.
Ties<MopCutParams> CutLevelsAdvPage::CutTies() {
  return {{depths.useModelDepth, &Cut::useModelDepth}, {clearIslandTops, &Cut::clearFlats}};
}

Dialog CutLevelsAdvPage::Describe() {
  // Passes a click on the model depth box on to the depth control, which the box itself is not
  // part of.
  const Action shareOut = [this] { depths.OnModelDepthChanged(); };
  Group total = WithRows(depths.DescribeTotal(326),
                         {{Check(1318, tr("Use 3D Model to Detect Depth"), depths.useModelDepth).Then(shareOut)}});
  // The extras are bits: a pocket passes 1 | 2 = 3 and gets both additions, a face only this one,
  // a profile only the order below.
  if (extras & kIslandTops) total.rows.push_back({Check(1571, tr("Clear Island Tops"), clearIslandTops)});
  Column column{total, depths.DescribeSplit()};
  if (extras & kLevelOrder) column.push_back(order.Describe());
  return {{column}};
}

namespace {

// The outer page: the place for the nested pages on top, then what concerns entry and exit alike.
class CHFinishEngRetAdv : public CChildPropertyPage {
 public:
  static constexpr int kPlaceholder = 1529;

  CHFinishEngRetAdv() : CChildPropertyPage(tr("Entry/Exit")) {}

 private:
  Ties<EntryExit> EntryExitTies() override { return {{applyAtEachLevel, &EntryExit::leadsOnEveryLevel}}; }

  Dialog Describe() override {
    const Group levels{{}, {{Check(1489, tr("Apply entry/exit at each cut level"), applyAtEachLevel)}}};
    return {{{{{}, {{Placeholder(kPlaceholder)}}}, levels, links.Describe({})}}};
  }

  std::int32_t applyAtEachLevel = 0;
  CutTransfer links{*this};
};

// A lead, and a straight move beyond it at an angle. One without a length is stored as none.
class AngledLeadPage : public OperationPage {
 protected:
  AngledLeadPage(const QString &tabTitle, const LeadMotion::Fields &fields, int linearPicture, int radialPicture)
      : OperationPage(tabTitle), motion(*this, fields, {LeadKind::Line, LeadKind::Arc, linearPicture, radialPicture}) {}

  // Picks the option that fits a stored angle: 90 gives Normal, 0 Tangent, and others, such as 45
  // or -90, Specify. The tolerance lets an angle with a rounding error still count as 90 or 0.
  void SetDirectionBy(double degrees) {
    constexpr double kSame = 1e-6;
    if (std::abs(degrees - kNormal) <= kSame) {
      direction = LineDirection::Normal;
    } else {
      direction = std::abs(degrees) <= kSame ? LineDirection::Tangent : LineDirection::Specify;
    }
  }

  // Normal and Tangent write their angle at once; Specify has no action, so the angle stays as the
  // starting value for typing.
  Group LineGroup(const QString &name, Number lengthField, Number angleField) {
    return {name,
            {{Label(tr("Length (L)")), lengthField},
             {Option(1049, tr("Normal"), direction, LineDirection::Normal).Then(Setting(kNormal)),
              Option(1050, tr("Tangent"), direction, LineDirection::Tangent).Then(Setting(0)),
              Option(1647, tr("Specify"), direction, LineDirection::Specify)},
             {Label(tr("Angle (A)")), angleField}}};
  }

  LeadMotion motion;
  // A length of 0 means that there is no line.
  double lineLength = 0, lineAngle = 0;

 private:
  enum class LineDirection { Normal, Tangent, Specify };
  static constexpr double kNormal = 90;

  Action Setting(double degrees) {
    return [this, degrees] {
      lineAngle = degrees;
      // Shows the new angle in its field; without this the field would keep the old number while
      // the member has changed.
      UpdateData(false);
    };
  }
  // The angle can be typed only under Specify, so it cannot drift from what Normal or Tangent say.
  void UpdateControls() override { EnableWithSpin(lineAngle, direction == LineDirection::Specify); }

  LineDirection direction = LineDirection::Normal;
};

class CHFinishEngageAdv : public AngledLeadPage {
 public:
  CHFinishEngageAdv() : AngledLeadPage(tr("Entry"), LeadMotion::kEngage, 593, 591) {}

 private:
  Ties<EntryExit> EntryExitTies() override {
    // A pair of functions instead of a member pointer, as mode, length and angle depend on one
    // another.
    return {
        {[this](const EntryExit &block) { LoadApproach(block); }, [this](EntryExit &block) { SaveApproach(block); }}};
  }

  // A mode other than None or Line leaves length and angle at what they were, and the length is
  // taken only from a real line. The option follows the stored angle in each case.
  void LoadApproach(const EntryExit &block) {
    if (block.approachMode == Approach::None || block.approachMode == Approach::Line)
      lineAngle = block.approachLineAngle;
    if (block.approachMode == Approach::Line) lineLength = block.approachLineLength;
    SetDirectionBy(block.approachLineAngle);
  }

  // Length 5 at 45 degrees is stored as a line with both values. Length 0 at 45 degrees becomes
  // None with angle 0, so the page next opens on Tangent.
  void SaveApproach(EntryExit &block) const {
    block.approachMode = lineLength != 0 ? Approach::Line : Approach::None;
    block.approachLineLength = lineLength;
    block.approachLineAngle = lineLength != 0 ? lineAngle : 0;
    // The offset goes only when there is no line; with one, the stored offset is left alone.
    if (lineLength == 0) block.approachOffset = 0;
  }

  Dialog Describe() override {
    // The groups stand in the order of motion: approach, then engage. The exit page has its lead
    // first and the line after it.
    return {{{LineGroup(tr("Approach Motion "), Number(1128, lineLength).Spin(LeadLengthSpin(1478)),
                        Number(1055, lineAngle).Spin(LeadAngleSpin(1149))),
              motion.Describe(tr("Engage Motion"))}}};
  }
};

class CHFinishRetractAdv : public AngledLeadPage {
 public:
  CHFinishRetractAdv() : AngledLeadPage(tr("Exit"), LeadMotion::kRetract, 592, 590) {}

 private:
  Ties<EntryExit> EntryExitTies() override {
    return {
        {[this](const EntryExit &block) { LoadDeparture(block); }, [this](EntryExit &block) { SaveDeparture(block); }}};
  }

  // The angle is the one that the options show, also without a departure.
  void LoadDeparture(const EntryExit &block) {
    // Unlike the approach, None also brings back the length together with the angle.
    if (block.departureMode == Approach::None || block.departureMode == Approach::Line) {
      lineLength = block.departureLineLength;
      lineAngle = block.departureLineAngle;
    }
    SetDirectionBy(block.departureLineAngle);
  }

  // Keeps the angle even without a length, unlike the approach: length 0 at 90 degrees is stored
  // as None with 90 and opens on Normal again.
  void SaveDeparture(EntryExit &block) const {
    block.departureMode = lineLength != 0 ? Approach::Line : Approach::None;
    block.departureLineLength = lineLength;
    block.departureLineAngle = lineAngle;
  }

  Dialog Describe() override {
    return {{{motion.Describe(tr("Retract Motion")),
              LineGroup(tr("Departure Motion "), Number(1536, lineLength).Spin(LeadLengthSpin(1540)),
                        Number(1537, lineAngle).Spin(LeadAngleSpin(1541)))}}};
  }
};

}  // namespace

void AddWallEntryExitPages(PageSet &pages) {
  // The first type holds the other two, so it must stay first.
  pages.AddNested<CHFinishEngRetAdv, CHFinishEngageAdv, CHFinishRetractAdv>();
}
