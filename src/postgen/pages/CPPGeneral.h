// "General": the file's frame, sequence numbers, comments, modes, units and the form of a block.
#pragma once

#include "postgen/editor/PostPage.h"

// Besides the tied settings, the page carries one piece of private state, feedsAreMetric, which is
// not stored in the post and serves only the conversion of the feed limits.
class CPPGeneral : public PostPage {
 public:
  explicit CPPGeneral(CPPGPropertySheet &editor) : PostPage(tr("General"), 107, editor) {}

  std::string extension, startReadingChar, stopReadingChar;
  // Check boxes are kept as int next to the real numbers; UpdateControls treats any nonzero value
  // as on.
  int useSequenceNumbers = 0, increment = 0, sequenceStart = 0, showLeadingZeros = 0, leadingZeroDigits = 0;
  std::string prefixLetter;
  int outputComment = 0, commentSequenceNumber = 0;
  std::string commentStartChar, commentEndChar;
  int mode = 0, units = 0;
  std::string absoluteCode, incrementalCode, inchCode, metricCode;
  int delimiter = 0, outputPlusSign = 0;
  std::string userDelimiter, endOfBlockChar;
  int modalGCode = 0, modalCoordinate = 0, modalFeedrate = 0, modalSpindle = 0;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
  void UpdateControls() override;

  Column FileGroups();
  Column BlockGroups();
  void ConvertFeedLimits();

  // The unit that the feed limits are in at present. It has to be separate from units, which
  // already holds the new choice when ConvertFeedLimits runs.
  bool feedsAreMetric = false;
};
