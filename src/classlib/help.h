// Help topics. Those of the help file NAME.chm are the pages NAME/CONTEXT.html beside it; the user's browser shows
// them.
#pragma once

#include <QString>

// Help/ beside the program, `name`, the language code and ".chm"; without the code when there are no such topics.
QString HelpFilePath(const QString &name);

bool HasHelp(const QString &file, int context);
// Nothing happens when the topic is missing.
void ShowHelp(const QString &file, const QString &topic);
void ShowHelp(const QString &file, int context);
