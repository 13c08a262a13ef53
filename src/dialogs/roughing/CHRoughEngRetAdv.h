// "Entry/Exit" of facing and re-machining, and the two pages inside it, which pocketing uses too.
#pragma once

#include <array>

#include "dialogs/CChildPropertyPage.h"
#include "dialogs/roughing/RampValues.h"

class CHRoughEngRetAdv : public CChildPropertyPage {
 public:
  // Where its child pages go.
  static constexpr int kPlaceholder = 1529;

  CHRoughEngRetAdv() : CChildPropertyPage(tr("Entry/Exit")) {}

  std::int32_t allLevels = 1;
  double airLinearExtension = 0, airVerticalDistance = 0;
  LinkMode transfer = LinkMode::ClearancePlane;
  double skimClearance = 0;

 protected:
  Ties<EntryExit> EntryExitTies() override;
  Dialog Describe() override;
  void UpdateControls() override;
};

class CHRoughEngageAdv : public OperationPage, public RampValues {
 public:
  CHRoughEngageAdv() : OperationPage(tr("Entry")) {}

  double approachLength = 0;
  MaterialEntry engageMode = MaterialEntry::PathRamp;  // any other than the three ramps is shown as this one, and kept

 protected:
  Ties<EntryExit> EntryExitTies() override;
  Dialog Describe() override;
  void UpdateControls() override;

 private:
  MaterialEntry ShownMode() const;
};

// A retract or a departure without a length is stored as none, and none is shown as one without a length. As long as
// the page has neither been shown nor changed it saves nothing.
class CHRoughRetractAdv : public OperationPage {
 public:
  CHRoughRetractAdv() : OperationPage(tr("Exit")) {}

  LeadKind retractMode = LeadKind::Line;
  double retractLength = 0, retractAngle = 0, retractRadius = 0;
  double departureLength = 0, departureAngle = 0;

 protected:
  Ties<EntryExit> EntryExitTies() override;
  Dialog Describe() override;
  void UpdateControls() override;

 private:
  std::array<double, 6> Values() const;
  void LoadRetract(const EntryExit &block);
  void SaveRetract(EntryExit &block) const;
  void LoadDeparture(const EntryExit &block);
  void SaveDeparture(EntryExit &block) const;

  std::array<double, 6> loaded{};
};
