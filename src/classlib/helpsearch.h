// The search of the help.
#pragma once

#include <QString>

// A page of the chapters that suit these words best, each with its paragraph, list item or table row that has most of
// them. `folder` has the pages of the help; the links are relative to it.
QString FindInHelp(const QString &folder, const QString &typed);
