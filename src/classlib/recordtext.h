// Between the texts of windows and those of records and files, which are in code page 1252.
#pragma once

#include <QString>

#include "cfiles/base/text/text.h"

inline QString FromRecordText(std::string_view text) { return QString::fromStdString(text_Cp1252ToUtf8(text)); }
inline std::string ToRecordText(const QString &text) { return text_Utf8ToCp1252(text.toStdString()); }
