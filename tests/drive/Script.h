// The steps of a script, without comments and with the variables of the environment put in.
#pragma once

#include <QString>
#include <deque>

struct ScriptLine {
  int number = 0;
  QString text;

  bool Is(const QString &step) const { return text.section(' ', 0, 0) == step; }
};

struct Script {
  QString name;
  std::deque<ScriptLine> lines;

  // "SCRIPT:LINE: STEP: why"
  QString Complaint(const ScriptLine &line, const QString &why) const;
};

// "-" is the standard input. Throws StepFailure for a file that can't be read and a variable that is not set.
Script ReadScript(const QString &path);
