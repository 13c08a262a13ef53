// Failures that have more to say than their status.
#pragma once

#include <string>

#include "cfiles/base/status.h"

// The status's message in the user's language.
std::string report_Text(Status code);

// As appsup_ReportError, with a second line: the path, or a reader's own words. UTF-8.
Status report_Error(Status code, const std::string &detail);
