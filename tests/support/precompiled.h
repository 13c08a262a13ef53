// Compiled once and used by every test without windows. Keep the list short; sources still include what they use.
#pragma once

#include <gtest/gtest.h>

#include "cfiles/base/precompiled.h"
