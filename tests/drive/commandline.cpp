// The command line.
#include "cppfiles/frame/CMainFrame.h"
#include "drive/input.h"

namespace {

// Finds a part of the command line by its widget type. It must exist, since the pointer isn't
// tested.
template <class Field>
Field &FieldOfCommandLine() {
  return *CMainFrame::Get().commandLine.findChild<Field *>();
}

void Enter(StepWords &words) {
  FreeMainWindow();
  QLineEdit &input = FieldOfCommandLine<QLineEdit>();
  Require(input.isVisible(), "the command line is hidden");
  Focus(input);
  // Queued ahead of the typing, so leftover input doesn't mix with the new text. The line break at
  // the end enters it.
  Later([&input] { input.clear(); });
  TypeText(words.TakeRest() + '\n', &input);
}

void PrintHistory(StepWords &) {
  // Kept between calls, so each history line is printed only once.
  static qsizetype printed = 0;
  const QStringList lines = FieldOfCommandLine<QPlainTextEdit>().toPlainText().split('\n', Qt::SkipEmptyParts);
  for (; printed < lines.size(); ++printed) Print("history " + lines[printed]);
  Print("input " + FieldOfCommandLine<QLineEdit>().text());
}

const Step kEnter{"enter", Enter};
const ReadOut kHistory{"history", PrintHistory};

}  // namespace
