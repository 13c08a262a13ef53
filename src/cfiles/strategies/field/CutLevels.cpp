/*
 * Works out the heights at which an operation cuts, from the highest down. A list given by the job
 * is taken as it is, apart from sorting and dropping repeats. Otherwise the top and bottom, which
 * the settings may override, give a depth, the depth gives a stepdown, and the levels are spaced
 * by it. Flats of the part join in as extra levels if enough area lies at their height.
 */
#include "cfiles/strategies/field/CutLevels.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/levels/LevelsFromPart.h"

namespace {

std::vector<double> InFallingOrder(std::span<const double> levels) {
  std::vector<double> heights(levels.begin(), levels.end());
  std::ranges::sort(heights, std::greater{});
  // Of two heights this close, the higher stays.
  const auto repeats = std::ranges::unique(heights, [](double a, double b) { return a - b <= kPointTolerance; });
  heights.erase(repeats.begin(), repeats.end());
  return heights;
}

// Sums up areas by the falling heights that they lie near.
struct AreasByHeight {
  std::span<const double> heights;
  double window;
  std::vector<double> areas = std::vector<double>(heights.size());

  void Add(double height, double area) {
    // Needs falling heights: the search finds the first one not above the window, and the loop
    // runs down to its lower end. With a window of 0.02, an area at 5 counts for both 5.01 and
    // 4.99.
    auto near = std::ranges::lower_bound(heights, height + window, std::greater{});
    for (; near != heights.end() && *near >= height - window; ++near) areas[near - heights.begin()] += area;
  }
};

void AddFlatFaces(const PathRun &run, AreasByHeight &sums) {
  for (const Owned<Mesh> &mesh : run.projection().geom->meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive() || std::abs(triangle.normal.z) < 1 - kPointTolerance) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      sums.Add(corners[0].z + run.allowance, std::abs(CrossXY(corners[1] - corners[0], corners[2] - corners[0])) / 2);
    }
  }
}

// The heights of the flats that get a level. Not every tiny level facet of a curved part does: the tool must have room
// on a flat, or at least reach a large one.
std::vector<double> FlatsWorthALevel(const PathRun &run, double top, const HeightMap &field) {
  const ElemArray<double> flats =
      tah_CollectFlatHeights(run.tolerance, *run.projection().geom, top - run.allowance, run.allowance);
  // The copy must come before anything is added, so that both sums start at zero.
  AreasByHeight rests{flats, 2 * run.tolerance}, faces = rests;
  for (const float tip : field.heights) rests.Add(tip, Square(field.cellSize));
  AddFlatFaces(run, faces);
  std::vector<double> kept;
  for (int i = 0; i < flats.size(); ++i) {
    // With radius 3 the bar is 9. At a cell size of 0.5, 36 resting nodes reach it; a face of area
    // 9 needs just one node at rest.
    if (rests.areas[i] > 0 && std::max(rests.areas[i], faces.areas[i]) >= Square(run.radius)) kept.push_back(flats[i]);
  }
  return kept;
}

}  // namespace

double path_StepdownOf(const MopCutParams &cut, const MillToolRecord &tool, double depth) {
  switch (cut.stepdownMode) {
    case StepdownMode::Count: return cut.stepdownCount >= 1 ? depth / cut.stepdownCount : 0;
    case StepdownMode::Distance: return cut.roughStepdown;
    // A percentage of the diameter: 50 with radius 3 gives 3.
    case StepdownMode::Percent: return cut.stepdownPercent() / 100 * 2 * tool.radius;
  }
  return 0;
}

Status path_ComputeStepdown(const MopCutParams &cut, const MillToolRecord &tool, double depth, double &step) {
  const double found = path_StepdownOf(cut, tool, depth);
  int count = 0;
  // Written as a negation so that NaN fails too. The count is dropped, as only its success
  // matters, and the step stays untouched on failure.
  if (!(found > kPointTolerance) || tah_CountSteps(depth, found, count) != Status::Ok) return Status::BadStepdown;
  step = found;
  return Status::Ok;
}

Status path_ComputeCutLevels(const PathRun &run, double top, double bottom, const HeightMap *field,
                             std::vector<double> &heights) {
  if (!run.job.cutLevels.empty()) {
    heights = InFallingOrder(run.job.cutLevels);
    return Status::Ok;
  }
  if (run.cut.useGivenZ) top = run.cut.givenZ;
  if (run.cut.useBottomZ) bottom = run.cut.bottomZ;
  // Checked after the overrides, since either may turn the range upside down.
  if (!(top > bottom + kPointTolerance)) return Status::BadZLevels;
  double step = 0;
  QX_TRY(path_ComputeStepdown(run.cut, *run.tool, top - bottom, step));
  // Without a field there is no telling where the tool rests, so flats add no levels.
  const bool clearsFlats = run.cut.clearFlats() && field;
  ElemArray<double> steps;
  QX_TRY(tah_ComputeStepHeights(top, bottom, step,
                                clearsFlats ? FlatsWorthALevel(run, top, *field) : std::vector<double>{}, steps));
  heights.assign(steps.begin(), steps.end());
  return Status::Ok;
}
