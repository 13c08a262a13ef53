// The one place that every failure of the post library passes: put a break point here.
#pragma once

#include <source_location>

#include "cfiles/base/status.h"

// Does nothing and gives its status back: `return ErrorHook(Status::Degenerate);`. Ok is no failure and only passes.
inline Status ErrorHook(Status status, std::source_location = std::source_location::current()) { return status; }
