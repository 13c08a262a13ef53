/*
 * Connects the general settings with the post definition, lays them out in two columns and
 * switches off fields that have no effect. It also keeps the limits on the feed rate page in step
 * with the units: Describe notes which unit the limits are in, and each unit button calls
 * ConvertFeedLimits, which compares the new choice with that note and converts only on a real
 * change.
 */
#include "postgen/pages/CPPGeneral.h"

#include "postgen/editor/CPPGPropertySheet.h"
#include "postgen/pages/SpeedPages.h"

namespace {

// The values that the two unit buttons store. Since units is a plain int, it can hold other
// numbers too: Describe and ConvertFeedLimits count everything except kInch as metric, while the
// buttons and UpdateControls look for an exact match.
constexpr int kInch = 0, kMetric = 1;
constexpr double kMillimetresInInch = 25.4;

// Makes a labelled field held to the character limit. The member is taken by reference because the
// field edits that very string, not a copy.
Row Character(const QString &label, int id, std::string &member) {
  return {Label(label), Code(id, member, Code::kCharacterLimit)};
}

}  // namespace

PostTies CPPGeneral::DefinitionTies() {
  return {{extension, &Post::GENERAL_Extension},
          {startReadingChar, &Post::GENERAL_StartReadingChar},
          {stopReadingChar, &Post::GENERAL_StopReadingChar},
          {useSequenceNumbers, &Post::GENERAL_UseSequencNo},
          {prefixLetter, &Post::GENERAL_PrefixLetter},
          {increment, &Post::GENERAL_Increment},
          {sequenceStart, &Post::GENERAL_SequenceStartNo},
          {showLeadingZeros, &Post::GENERAL_ShowLeadingZeros},
          {leadingZeroDigits, &Post::GENERAL_LeadingZerosNumOfDigit},
          {outputComment, &Post::GENERAL_CommentOutput},
          {commentStartChar, &Post::GENERAL_CommentStartChar},
          {commentEndChar, &Post::GENERAL_CommentEndChar},
          {commentSequenceNumber, &Post::GENERAL_CommentSequenceMode},
          {mode, &Post::GENERAL_Mode},
          {absoluteCode, &Post::GENERAL_AbsCode},
          {incrementalCode, &Post::GENERAL_IncCode},
          {units, &Post::GENERAL_Units},
          {inchCode, &Post::GENERAL_InchCode},
          {metricCode, &Post::GENERAL_MetricCode},
          {delimiter, &Post::GENERAL_Delimiter},
          {userDelimiter, &Post::GENERAL_UserDefinedDelimiter},
          {endOfBlockChar, &Post::GENERAL_EndBlockCharacter},
          {outputPlusSign, &Post::GENERAL_OutputPlusSign},
          {modalGCode, &Post::GENERAL_ModalGCode},
          {modalCoordinate, &Post::GENERAL_ModalXYZ},
          {modalFeedrate, &Post::GENERAL_ModalFeedrate},
          {modalSpindle, &Post::GENERAL_ModalSpindle}};
}

Dialog CPPGeneral::Describe() {
  // Notes the unit of the limits before the user can change it, and relies on units holding the
  // post's value by now. If the note kept its initial false for a metric post, choosing Metric
  // again would multiply limits that are already in millimetres.
  feedsAreMetric = units != kInch;
  return {{FileGroups(), BlockGroups()}};
}

Column CPPGeneral::FileGroups() {
  const Group file{tr("File Control "),
                   {Character(tr("Output File Extension"), 1002, extension),
                    Character(tr("File Start Reading Char"), 1035, startReadingChar),
                    Character(tr("File Stop Reading Char"), 1037, stopReadingChar)}};
  const Group sequence{tr("Sequence #s "),
                       {{Check(1004, tr("Use Sequence #s"), useSequenceNumbers).AnyCode()},
                        Character(tr("Prefix Letter"), 1005, prefixLetter),
                        {Label(tr("Increment")), WholeNumber(1008, 1009, increment)},
                        {Label(tr("Start value")), WholeNumber(1017, 1020, sequenceStart)},
                        {Check(1010, tr("Show Leading Zeros"), showLeadingZeros).AnyCode()},
                        {Label(tr("Number of Digits")), WholeNumber(1012, 1013, leadingZeroDigits).Between(0, 32767)}}};
  const Group comments{tr("Comments"),
                       {{Check(1014, tr("Output Comment"), outputComment).AnyCode()},
                        Character(tr("Comment Start Char"), 1025, commentStartChar),
                        Character(tr("Comment End Char"), 1038, commentEndChar),
                        {Check(1024, tr("Output sequence number"), commentSequenceNumber).AnyCode()}}};
  return {file, sequence, comments};
}

Column CPPGeneral::BlockGroups() {
  // Both unit buttons share this action; the direction of the conversion comes from units, not
  // from the button.
  const auto convert = [this] { ConvertFeedLimits(); };
  // Choices that name the same member form one set. Each stores its own constant there, so picking
  // Incremental replaces kAbsoluteMode in mode.
  const Group modes{
      tr("Mode "),
      {{Choice(1015, tr("Absolute"), mode, kAbsoluteMode), Label(tr("Code")), Code(1141, absoluteCode)},
       {Choice(1016, tr("Incremental"), mode, kIncrementalMode), Label(tr("Code")), Code(1142, incrementalCode)}}};
  const Group unit{tr("Units"),
                   {{Choice(1018, tr("Inch"), units, kInch, convert), Label(tr("Code")), Code(1137, inchCode)},
                    {Choice(1019, tr("Metric"), units, kMetric, convert), Label(tr("Code")), Code(1138, metricCode)}}};
  const Group block{
      tr("Block Format "),
      {{Heading(tr("Delimiter"))},
       {Choice(1028, tr("None"), delimiter, kNoDelimiter), Choice(1026, tr("Space"), delimiter, kSpaceDelimiter),
        Choice(1027, tr("Tabs"), delimiter, kTabDelimiter)},
       {Choice(1029, tr("User Defined"), delimiter, kUserDelimiter), Code(1030, userDelimiter, Code::kCharacterLimit)},
       Character(tr("End of Block Character"), 1033, endOfBlockChar),
       {Check(1021, tr("Always output + sign"), outputPlusSign).AnyCode()}}};
  const Group modal{tr("Modal Output"),
                    {{Check(1133, tr("GCode"), modalGCode).AnyCode()},
                     {Check(1134, tr("Coordinate"), modalCoordinate).AnyCode()},
                     {Check(1135, tr("Feedrate"), modalFeedrate).AnyCode()},
                     {Check(1136, tr("Spindle speed"), modalSpindle).AnyCode()}}};
  return {modes, unit, block, modal};
}

void CPPGeneral::UpdateControls() {
  Enable({prefixLetter, showLeadingZeros}, useSequenceNumbers);
  // Number fields are made with two ids, one of them for the spin arrows, so they are switched
  // through EnableWithSpin to keep the arrows in step with the field.
  EnableWithSpin(increment, useSequenceNumbers);
  EnableWithSpin(sequenceStart, useSequenceNumbers);
  // The number of digits matters only if sequence numbers are written and also padded. With
  // useSequenceNumbers at 1 and showLeadingZeros at 0 the field is off.
  EnableWithSpin(leadingZeroDigits, useSequenceNumbers && showLeadingZeros);
  Enable({commentStartChar, commentEndChar, commentSequenceNumber}, outputComment);
  // Only the code of the active mode can be edited. A stored mode that matches neither constant
  // disables both code fields, and the unit codes below behave the same way.
  Enable(absoluteCode, mode == kAbsoluteMode);
  Enable(incrementalCode, mode == kIncrementalMode);
  Enable(inchCode, units == kInch);
  Enable(metricCode, units == kMetric);
  Enable(userDelimiter, delimiter == kUserDelimiter);
}

// A file may say "metric" with a number that has no button; its limits are in millimetres already.
void CPPGeneral::ConvertFeedLimits() {
  // std::exchange stores the new state and returns the old one, so equal values mean that nothing
  // changed. Going from inch to metric compares false with true and goes on; a second click on
  // Metric compares true with true and returns, which keeps the limits from being scaled twice.
  // From here on feedsAreMetric describes the new unit.
  if (std::exchange(feedsAreMetric, units != kInch) == (units != kInch)) return;
  CPPFeedRate &feeds = Sheet().FeedRatePage();
  // The loop runs over addresses so that the assignment reaches the members of the other page. A
  // limit of 100 inches becomes 2540 millimetres, and switching back divides by 25.4 to give 100
  // again.
  for (double *limit : {&feeds.highValue, &feeds.lowValue}) {
    *limit = feedsAreMetric ? *limit * kMillimetresInInch : *limit / kMillimetresInInch;
  }
}
