// What every test includes: GoogleTest, assertions on statuses and points, and readable failures.
//
// A test starts with the metric tolerances, an empty host table and an empty folder of its own (see TempPath).
#pragma once

#include <gtest/gtest.h>

#include <ostream>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/status.h"

#define ASSERT_OK(...) ASSERT_EQ((__VA_ARGS__), Status::Ok)
#define EXPECT_OK(...) EXPECT_EQ((__VA_ARGS__), Status::Ok)

// EXPECT_TRUE(IsNear(point, {1, 2, 3}));
testing::AssertionResult IsNear(const Vec3 &actual, const Vec3 &expected, double tolerance = 1e-9);

std::ostream &operator<<(std::ostream &out, Status status);
std::ostream &operator<<(std::ostream &out, const Vec3 &v);
std::ostream &operator<<(std::ostream &out, const BoundingBox &box);
