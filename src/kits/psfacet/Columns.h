// Columns: finds the sides of polygons that reach into a range of x, without looking at all.
#pragma once

#include <Standard_Real.hxx>
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

class Columns {
 public:
  // For a plane that begins at `from`. If the plane repeats, it does so after the extent.
  Columns(double from, double extent, bool repeats, std::size_t sides)
      : start(from), isRing(repeats), columns(1 + static_cast<std::size_t>(std::sqrt(sides))) {
    width = std::max(extent / columns.size(), RealSmall());
  }

  void Add(int side, double from, double step) {
    Visit(from, step, [&](std::vector<int> &column) { column.push_back(side); });
  }

  // In ascending order.
  std::vector<int> Find(double from, double step) {
    constexpr double kRounding = 1e-6;  // of a column
    const double margin = std::copysign(kRounding * width, step);
    std::vector<int> found;
    Visit(from - margin, step + 2 * margin,
          [&](const std::vector<int> &column) { found.insert(found.end(), column.begin(), column.end()); });
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    return found;
  }

 private:
  template <class Take>
  void Visit(double from, double step, Take &&take) {
    const std::int64_t count = std::ssize(columns), first = Index(std::min(from, from + step)),
                       last = std::min(Index(std::max(from, from + step)), first + count - 1);
    for (std::int64_t i = first; i <= last; ++i) take(columns[(i % count + count) % count]);
  }

  std::int64_t Index(double x) const {
    const double index = std::floor((x - start) / width);
    return static_cast<std::int64_t>(isRing ? index : std::clamp(index, 0.0, columns.size() - 1.0));
  }

  double start, width;
  bool isRing;
  std::vector<std::vector<int>> columns;
};
