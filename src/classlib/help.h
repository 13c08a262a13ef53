// Help topics. Those of the help file NAME.chm are the pages NAME/TOPIC.html beside it, where a number is the topic of
// a dialog. tools/make-help.awk makes them from the texts in docs/.
#pragma once

#include <QString>

// The Qt property of a modeless window that has a topic: F1 opens it in the windows beside it too.
inline constexpr char kTopicProperty[] = "helpTopic";

// Help/ beside the program, `name`, the language code and ".chm"; without the code when there are no such topics.
QString HelpFilePath(const QString &name);

bool HasHelp(const QString &file, int context);
// Opens the window of the help, which needs no browser and can be read while a dialog is open. A topic that is missing
// is told in a message.
void ShowHelp(const QString &file, const QString &topic);
void ShowHelp(const QString &file, int context);
