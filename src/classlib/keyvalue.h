// The lines `key=value` of the settings and the language files. They are UTF-8; blanks around either side don't count.
// A side that would not survive this stands in double quotes, with \" \\ \n \r and \t inside.
#pragma once

#include <QString>
#include <optional>
#include <string>
#include <string_view>

struct KeyValue {
  QString key, value;
};

// None for a comment (it begins with ; or #) and for any other line without a key and "=".
std::optional<KeyValue> ParseKeyValue(std::string_view line);
std::string FormatKeyValue(const KeyValue &entry);
