// "Entry/Exit" of facing and re-machining, and the two pages inside it, which pocketing uses too.
#pragma once

#include "dialogs/CChildPropertyPage.h"
#include "dialogs/groups/leads.h"

class CHRoughEngRetAdv : public CChildPropertyPage {
 public:
  // Where its child pages go.
  static constexpr int kPlaceholder = 1529;

  CHRoughEngRetAdv() : CChildPropertyPage(tr("Entry/Exit")) {}

 private:
  Ties<EntryExit> EntryExitTies() override;
  Dialog Describe() override;

  std::int32_t allLevels = 1;
  double airLinearExtension = 0, airVerticalDistance = 0;
  CutTransfer links{*this};
};

class CHRoughEngageAdv : public OperationPage {
 public:
  CHRoughEngageAdv() : OperationPage(tr("Entry")) { ramp.rampsOnly = true; }

 private:
  Ties<EntryExit> EntryExitTies() override { return {{approachLength, &EntryExit::verticalApproachDistance}}; }
  Dialog Describe() override;

  double approachLength = 0;
  Ramp ramp{*this};
};

// A departure without a length is stored as none. As long as the page has not been shown it saves nothing.
class CHRoughRetractAdv : public OperationPage {
 public:
  CHRoughRetractAdv();

 private:
  Ties<EntryExit> EntryExitTies() override;
  Dialog Describe() override;
  void LoadDeparture(const EntryExit &block);
  void SaveDeparture(EntryExit &block) const;

  LeadMotion retract;
  double departureLength = 0, departureAngle = 0;
};
