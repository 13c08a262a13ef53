// Bodies as tables of facets.
#include <algorithm>
#include <cmath>

#include "kits/pskernel/FacetProgram.h"

namespace {

constexpr double kUsualTolerance = 1e-4, kLeastTolerance = 1e-7;
constexpr double kMostMetres = 1000;
constexpr std::size_t kMostFacets = 10'000'000;  // of all copies of a body; they would take 2 GB

// The smallest of the limits that are switched on, or the usual one if none is.
double ToleranceOf(const PkFacetOptions &options) {
  const std::pair<bool, double> limits[] = {{options.hasCurveChord, options.curveChord},
                                            {options.hasSurfacePlane, options.surfacePlane},
                                            {options.hasFacetPlane, options.facetPlane}};
  double tolerance = INFINITY;
  for (const auto &[isOn, limit] : limits) {
    if (isOn) tolerance = std::min(tolerance, limit);
  }
  // A limit below 1e-7, zero or negative ones included, is raised to that. With curveChord 0.001
  // and surfacePlane 0.0005 switched on, the result is 0.0005. With none on, the tolerance is
  // still infinite here.
  return std::isfinite(tolerance) ? std::max(tolerance, kLeastTolerance) : kUsualTolerance;
}

// The longest axis of the placement. Facet divides the tolerance by it because the mesh is built
// before it is placed: at twice the size, 1e-4 becomes 5e-5 for facetprogram_Mesh.
double StretchOf(const Affine &place) { return std::max({Length(place.x), Length(place.y), Length(place.z)}); }

bool MoveTo(const Affine &place, FacetMesh &mesh) {
  for (Vec3 &point : mesh.points) {
    point = place(point);
    // Written as a negation so that a coordinate that is not a number fails too, not only a point
    // beyond 1000 metres.
    if (!(Length(point) <= kMostMetres)) return false;
  }
  // A mirroring placement turns the triangles over, so two corners change places to keep the fins
  // counterclockwise seen from outside. This must come before FinPairs, which copies the corners.
  if (place.Mirrors()) {
    for (auto &corners : mesh.triangles) std::swap(corners[1], corners[2]);
  }
  return true;
}

// Fin 3 t + i runs from corner i of triangle t to the next one.
class FinPairs {
 public:
  explicit FinPairs(const FacetMesh &mesh) {
    for (const auto &corners : mesh.triangles) starts.insert(starts.end(), corners.begin(), corners.end());
    partners.assign(starts.size(), -1);
    // FindPartner looks fins up by their start point and marks partners, so the sort and the -1
    // entries must be ready first.
    SortByStart(mesh.points.size());
    for (std::int32_t fin = 0; fin < std::ssize(starts); ++fin) FindPartner(fin);
  }

  bool AreComplete() const { return std::ranges::count(partners, -1) == 0; }

  std::vector<std::int32_t> starts, partners;

 private:
  std::int32_t EndOf(std::int32_t fin) const { return starts[fin % 3 == 2 ? fin - 2 : fin + 1]; }

  // A counting sort. The fins that start at point p are in fromPoint from firsts[p] up to, but not
  // including, firsts[p + 1]. Starts 0 1 2 0 2 3 over four points give firsts 0 2 3 5 6 and
  // fromPoint 0 3 1 2 4 5.
  void SortByStart(std::size_t points) {
    firsts.assign(points + 1, 0);
    for (const std::int32_t start : starts) ++firsts[start + 1];
    for (std::size_t i = 1; i < firsts.size(); ++i) firsts[i] += firsts[i - 1];
    fromPoint.resize(starts.size());
    std::vector<std::int32_t> next = firsts;
    for (std::int32_t fin = 0; fin < std::ssize(starts); ++fin) fromPoint[next[starts[fin]]++] = fin;
  }

  // Takes the first free fin that runs from this one's end back to its start. In the example of
  // SortByStart, fin 2 runs from 2 to 0 and fin 3 from 0 to 2, so they pair. An open edge, or one
  // with three facets, leaves a fin at -1.
  void FindPartner(std::int32_t fin) {
    const std::int32_t end = EndOf(fin);
    for (std::int32_t i = firsts[end]; i < firsts[end + 1] && partners[fin] < 0; ++i) {
      const std::int32_t other = fromPoint[i];
      if (partners[other] >= 0 || EndOf(other) != starts[fin]) continue;
      partners[fin] = other;
      partners[other] = fin;
    }
  }

  std::vector<std::int32_t> firsts, fromPoint;  // the fins that start at each point
};

std::vector<std::int32_t> CountUp(std::size_t count) {
  std::vector<std::int32_t> numbers(count);
  for (std::size_t i = 0; i < count; ++i) numbers[i] = static_cast<std::int32_t>(i);
  return numbers;
}

void Tabulate(const FacetMesh &mesh, const FinPairs &fins, PkFacetTables &tables) {
  // Clears the pointers before the first allocation, so that Free finds null for tables that are
  // not made yet.
  tables = {.facetCount = static_cast<std::int32_t>(mesh.triangles.size()),
            .finCount = static_cast<std::int32_t>(fins.starts.size()),
            .vertexCount = static_cast<std::int32_t>(mesh.points.size()),
            .pointCount = static_cast<std::int32_t>(mesh.points.size())};
  tables.facetFins = kernel_NewArray(CountUp(fins.starts.size()));
  tables.finFin = kernel_NewArray(fins.partners);
  tables.finVertex = kernel_NewArray(fins.starts);
  tables.vertexPoint = kernel_NewArray(CountUp(mesh.points.size()));
  // Relies on Vec3 being three doubles without padding.
  tables.points = reinterpret_cast<double *>(kernel_NewArray(mesh.points));
}

void Free(const PkFacetTables &tables) {
  for (void *table : {static_cast<void *>(tables.facetFins), static_cast<void *>(tables.finFin),
                      static_cast<void *>(tables.finVertex), static_cast<void *>(tables.vertexPoint),
                      static_cast<void *>(tables.points)}) {
    PK_MEMORY_free(table);
  }
}

PkCode Facet(const KernelEntity &body, double tolerance, PkFacetTables &tables) {
  FacetMesh mesh;
  if (body.faceCount > 0) {
    const PkCode code = facetprogram_Mesh(body, tolerance / StretchOf(body.place), mesh);
    if (code != kPkOk) return code;
  }
  if (mesh.triangles.size() > kMostFacets / body.copies) return kPkNoMemory;
  if (!MoveTo(body.place, mesh)) return kPkDamaged;
  const FinPairs fins(mesh);
  if (body.bodyKind == kPkSolid && !fins.AreComplete()) return kPkFacesFailed;
  try {
    Tabulate(mesh, fins, tables);
  } catch (const std::bad_alloc &) {
    // PK_TOPOL_facet hands on finished tables only, so those made so far are released here.
    // kernel_Run turns the exception into kPkNoMemory.
    Free(tables);
    throw;
  }
  return kPkOk;
}

}  // namespace

std::int32_t PK_TOPOL_facet(KernelTag body, const PkFacetOptions *options, PkFacetTables *tables) {
  return kernel_Run(KernelNeed::Time, [&] {
    const KernelEntity *entity = kernel_Find(body, kPkBodyClass);
    if (!entity || !tables) return kPkBadArgument;
    PkFacetTables made{};
    const PkCode code = Facet(*entity, ToleranceOf(options ? *options : PkFacetOptions{}), made);
    if (code == kPkOk) *tables = made;
    return code;
  });
}
