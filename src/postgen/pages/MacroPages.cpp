/*
 * Defines three independent pages: coolant and compensation codes, the start and end of a program,
 * and the tool change macros. Each page lists its ties to the post definition and describes its
 * controls over the same members. None of them expands samples here; the macros are edited as
 * plain text in CVariableEdit controls.
 */
#include "postgen/pages/MacroPages.h"

PostTies CPPMiscellaneous::DefinitionTies() {
  return {{coolantOff, &Post::MISCELLANEOUS_CoolantOff},
          {coolantMist, &Post::MISCELLANEOUS_CoolantMist},
          {coolantFlood, &Post::MISCELLANEOUS_CoolantFlood},
          {coolantOn, &Post::MISCELLANEOUS_CoolantOn},
          {coolantTap, &Post::MISCELLANEOUS_CoolantTap},
          {coolantThru, &Post::MISCELLANEOUS_CoolantThru},
          {compensationOff, &Post::MISCELLANEOUS_CompensationOff},
          {compensationLeft, &Post::MISCELLANEOUS_CompensationLeft},
          {compensationRight, &Post::MISCELLANEOUS_CompensationRight},
          {compensationLength, &Post::MISCELLANEOUS_CompensationLength}};
}

Dialog CPPMiscellaneous::Describe() {
  const Group coolant{tr("Coolant Codes "),
                      {{Label(tr("Coolant Off")), Code(1039, coolantOff)},
                       {Label(tr("Coolant Mist")), Code(1043, coolantMist)},
                       {Label(tr("Coolant Flood")), Code(1042, coolantFlood)},
                       {Label(tr("CoolantOn")), Code(1041, coolantOn)},
                       {Label(tr("Coolant Tap")), Code(1049, coolantTap)},
                       {Label(tr("Coolant Thru")), Code(1047, coolantThru)}}};
  // These four codes are shown for reading only, since UpdateControls keeps their fields disabled.
  const Group compensation{tr("Compensation"),
                           {{Label(tr("Compensation Off")), Code(1046, compensationOff)},
                            {Label(tr("Compensation Left")), Code(1051, compensationLeft)},
                            {Label(tr("Compensation Right")), Code(1050, compensationRight)},
                            {Label(tr("Compensation Length")), Code(1145, compensationLength)}}};
  return {{{coolant, Beside(compensation)}}};
}

void CPPMiscellaneous::UpdateControls() {
  // The constant false turns the compensation codes off whatever the other settings are. They
  // still have ties in DefinitionTies, so their values pass through the page and are kept. The
  // compensation macros that can be edited are on CPPToolChange.
  Enable({compensationOff, compensationLeft, compensationRight, compensationLength}, false);
}

PostTies CPPStartEnd::DefinitionTies() {
  // Both programs can have many lines, so they are tied through Lines and not as single strings.
  return {Lines(startUpCode, &Post::STARTUP_ProgramCode), Lines(endCode, &Post::END_ProgramCode)};
}

Dialog CPPStartEnd::Describe() {
  // Both editors get the same number of lines, so the start and end programs have equal room on
  // the page.
  constexpr int kLines = 14;
  const Group start{tr("Program Start Up Code :"), {{CVariableEdit(1132, startUpCode, kLines, *this)}}};
  const Group end{tr("Program End Code :"), {{CVariableEdit(1002, endCode, kLines, *this)}}};
  return {{{start, end}}};
}

PostTies CPPToolChange::DefinitionTies() {
  // A tie written by hand as two functions: the first loads from the post, the second stores into
  // it. Loading reduces the field to off or on, so a stored 5 is loaded as on and goes back as 1.
  // Both functions capture this page, so the tie must not outlive it.
  const Tie<Post> twoDigits{[this](const Post &post) { use2DigitFormat = post.TOOLCHANGE_Use2DigitFormat != 0; },
                            [this](Post &post) { post.TOOLCHANGE_Use2DigitFormat = use2DigitFormat; }};
  return {twoDigits,
          Lines(firstLoadMacro, &Post::TOOLCHANGE_FirstMacro),
          Lines(toolChangeMacro, &Post::TOOLCHANGE_Macro),
          Lines(cutComLeftMacro, &Post::TOOLCHANGE_CutComLeft),
          Lines(cutComRightMacro, &Post::TOOLCHANGE_CutComRight),
          Lines(cutComOffMacro, &Post::TOOLCHANGE_CutComOff)};
}

Dialog CPPToolChange::Describe() {
  // Numbers of lines for the editors: the two tool macros get 8 each, and the three compensation
  // macros get 2 each so that they fit into one group.
  constexpr int kLong = 8, kShort = 2;
  // This check box does without AnyCode, which the check boxes of other pages use, because its tie
  // has already reduced the value to off or on.
  const Group digits{{}, {{Check(1174, tr("Use 2 digit format for Tool number and registers"), use2DigitFormat)}}};
  const Group first{tr("First Load Tool Macro"), {{CVariableEdit(1089, firstLoadMacro, kLong, *this)}}};
  const Group later{tr("Tool Change Macro"), {{CVariableEdit(1088, toolChangeMacro, kLong, *this)}}};
  // Each row edits a macro of its own, and the three are separate from the compensation codes on
  // CPPMiscellaneous: they are tied to TOOLCHANGE fields, so a change here leaves those codes as
  // they are.
  const Group compensation{
      tr("Compensation"),
      {{Label(tr("Cutter Compensation Left")), CVariableEdit(1090, cutComLeftMacro, kShort, *this)},
       {Label(tr("Cutter Compensation Right")), CVariableEdit(1092, cutComRightMacro, kShort, *this)},
       {Label(tr("Cutter Compensation Off")), CVariableEdit(1091, cutComOffMacro, kShort, *this)}}};
  return {{{digits, first, later, compensation}}};
}
