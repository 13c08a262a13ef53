// The principal axes of a symmetric 3 x 3 matrix, by Jacobi's rotations.
#pragma once

#include <array>
#include <optional>

#include "cfiles/base/geometry/vec3.h"

using SymmetricMatrix = std::array<std::array<double, 3>, 3>;

struct PrincipalAxes {
  Matrix3 axes;  // unit eigenvectors, that of the largest eigenvalue first; they may be left-handed
  int sweeps = 0;
};

// None, and a line on the standard error stream, when 50 sweeps do not settle it.
std::optional<PrincipalAxes> eigen_PrincipalAxes(SymmetricMatrix matrix);
