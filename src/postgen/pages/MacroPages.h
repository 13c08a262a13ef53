// The pages of plain codes and macros, which have no sample: "Misc", "Start / End" and "Tool Change".
#pragma once

#include "postgen/editor/PostPage.h"

// The page shows the codes of the compensation, but they can't be changed: the macros of "Tool Change" do that work.
class CPPMiscellaneous : public PostPage {
 public:
  explicit CPPMiscellaneous(CPPGPropertySheet &editor) : PostPage(tr("Misc"), 133, editor) {}

  std::string coolantOff, coolantMist, coolantFlood, coolantOn, coolantTap, coolantThru;
  std::string compensationOff, compensationLeft, compensationRight, compensationLength;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
  void UpdateControls() override;
};

class CPPStartEnd : public PostPage {
 public:
  explicit CPPStartEnd(CPPGPropertySheet &editor) : PostPage(tr("Start / End"), 160, editor) {}

  std::string startUpCode, endCode;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
};

class CPPToolChange : public PostPage {
 public:
  explicit CPPToolChange(CPPGPropertySheet &editor) : PostPage(tr("Tool Change"), 112, editor) {}

  int use2DigitFormat = 0;
  std::string firstLoadMacro, toolChangeMacro, cutComLeftMacro, cutComRightMacro, cutComOffMacro;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
};
