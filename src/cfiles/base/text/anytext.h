// Text that comes in either encoding: it is UTF-8 when it can be, else code page 1252.
#pragma once

#include <string>
#include <string_view>

std::string anytext_ToUtf8(std::string_view text);
