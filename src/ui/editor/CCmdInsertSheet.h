// "Insert Machine Control Command": a page for each of five APT statements, and one for any other.
#pragma once

#include <optional>

#include "cfiles/toolpath/clsrecord.h"

// The statement of the page in front; none after Cancel. Given one to edit, the sheet opens on its page.
std::optional<ClsKeyword> AskStatement(const std::optional<ClsKeyword> &edited = {});
