/*
 * Rotates a symmetric matrix until it is diagonal, and turns three axes, at first the world's,
 * along with it, so that they end as its eigenvectors. A rotation clears one entry but can bring
 * back another, hence the repeated sweeps over the three entries above the diagonal. Once these
 * are exactly 0, the axis of the largest diagonal value is put first.
 */
#include "boxtree/eigen.h"

#include <cstdio>
#include <utility>

namespace {

constexpr int kMaxSweeps = 50;
constexpr int kCoarseSweeps = 3;  // these leave the small entries for later
constexpr double kCoarseShare = 0.2 / 9;
constexpr int kSweepsBeforeDropping = 4;
constexpr double kNegligibleFactor = 100;

using Axes = std::array<Vec3, 3>;

// True when even 100 times the entry is lost in rounding beside both diagonal values: beside 1, an
// entry of 1e-19 is, one of 1e-17 is not.
bool IsNegligible(const SymmetricMatrix &m, int p, int q) {
  const double entry = kNegligibleFactor * std::abs(m[p][q]), first = std::abs(m[p][p]), second = std::abs(m[q][q]);
  return first + entry == first && second + entry == second;
}

// Turns axes p and q by the smaller angle that makes their entry 0.
void Rotate(int p, int q, SymmetricMatrix &m, Axes &axes) {
  // Needs an entry other than 0, which the caller's threshold test ensures. With both diagonals 1
  // and an entry of 2, the ratio is 0 and the tangent 1, so the diagonals become -1 and 3.
  const double ratio = (m[q][q] - m[p][p]) / (2 * m[p][q]);
  const double tangent = std::copysign(1.0, ratio) / (std::abs(ratio) + std::sqrt(1 + Square(ratio)));
  const double cosine = 1 / std::sqrt(1 + Square(tangent)), sine = tangent * cosine;
  const auto turn = [&](auto &a, auto &b) {
    const auto oldA = a;
    a = oldA * cosine - b * sine;
    b = oldA * sine + b * cosine;
  };
  const int r = 3 - p - q;
  m[p][p] -= tangent * m[p][q];
  m[q][q] += tangent * m[p][q];
  // Set outright, since rounding could leave a remnant and the test that ends the sweeps is exact.
  m[p][q] = m[q][p] = 0;
  turn(m[r][p], m[r][q]);
  m[p][r] = m[r][p], m[q][r] = m[r][q];
  turn(axes[p], axes[q]);
}

Matrix3 LargestFirst(const SymmetricMatrix &m, Axes axes) {
  const int largest = m[2][2] > m[0][0] && m[2][2] > m[1][1] ? 2 : m[0][0] > m[1][1] ? 0 : 1;
  std::swap(axes[0], axes[largest]);
  return {axes[0], axes[1], axes[2]};
}

}  // namespace

std::optional<PrincipalAxes> eigen_PrincipalAxes(SymmetricMatrix matrix) {
  Axes axes{kAxisX, kAxisY, kAxisZ};
  for (int sweep = 0; sweep < kMaxSweeps; ++sweep) {
    const double left = std::abs(matrix[0][1]) + std::abs(matrix[0][2]) + std::abs(matrix[1][2]);
    if (left == 0) return PrincipalAxes{LargestFirst(matrix, axes), sweep};
    const double threshold = sweep < kCoarseSweeps ? kCoarseShare * left : 0;
    for (const auto &[p, q] : {std::pair{0, 1}, {0, 2}, {1, 2}}) {
      if (sweep >= kSweepsBeforeDropping && IsNegligible(matrix, p, q)) matrix[p][q] = matrix[q][p] = 0;
      if (std::abs(matrix[p][q]) > threshold) Rotate(p, q, matrix, axes);
    }
  }
  std::fprintf(stderr, "eigen: too many iterations in Jacobi transform (%d).\n", kMaxSweeps);
  return std::nullopt;
}
