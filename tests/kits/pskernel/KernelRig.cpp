/*
 * Feeds the kernel from a map of strings and turns its answers into plain vectors and sums. The
 * kernel calls back through functions without captures, so they reach the running rig, the text
 * being read and the place in it through the three variables below. Codes of the calls that fetch
 * or measure go through Note, and lists of tags go on through Take, which copies and frees them.
 */
#include "kits/pskernel/KernelRig.h"

#include <cstdlib>
#include <cstring>

namespace {

KernelRig *rig = nullptr;
// One text and one position serve for reading, so a second openRead before the first file is done
// would move both.
const std::string *reading = nullptr;
std::size_t position = 0;

PkFrustrum Frustrum() {
  PkFrustrum frustrum{};
  frustrum.allocate = [](std::size_t size, void **memory, int *ifail) {
    *memory = std::malloc(size);
    ++rig->allocations;
    *ifail = 0;
  };
  frustrum.free = [](std::size_t, void *memory, int *ifail) {
    std::free(memory);
    --rig->allocations;
    *ifail = 0;
  };
  frustrum.openRead = [](int, int, const char *key, int length, int, int *file, int *ifail) {
    const auto found = rig->files.find(std::string(key, length));
    *ifail = found == rig->files.end() ? kPkIfailNotOpened : 0;
    if (*ifail != 0) return;
    reading = &found->second;
    position = 0;
    *file = 1;
    ++rig->openFiles;
  };
  frustrum.close = [](int, int, int, int *ifail) {
    --rig->openFiles;
    *ifail = 0;
  };
  // A text of 10 bytes read 4 at a time gives 4, 4 and 2; the next read copies nothing and reports
  // the end.
  frustrum.read = [](int, int, int most, char *buffer, int *length, int *ifail) {
    *length = static_cast<int>(reading->copy(buffer, most, position));
    position += *length;
    *ifail = *length == 0 ? kPkIfailEndOfFile : 0;
  };
  return frustrum;
}

}  // namespace

KernelRig::KernelRig() {
  rig = this;
  const PkFrustrum frustrum = Frustrum();
  Note(PK_SESSION_register_frustrum(&frustrum));
  Note(PK_SESSION_start(nullptr));
}

KernelRig::~KernelRig() {
  PK_SESSION_register_cancel(nullptr);
  // The session stops before `rig` is cleared, since a free during the stop still counts down
  // through it.
  PK_SESSION_stop();
  rig = nullptr;
}

void KernelRig::Note(int code) {
  PkError last{};
  PK_ERROR_ask_last(&last);
  error = code;
  reason = last.reason;
}

std::vector<KernelTag> KernelRig::Take(int code, int count, KernelTag *tags) {
  Note(code);
  if (code != 0) return {};
  const std::vector<KernelTag> taken(tags, tags + count);
  PK_MEMORY_free(tags);
  return taken;
}

std::vector<KernelTag> KernelRig::Receive(const std::string &key, PkForm form) {
  const PkPartReceiveOptions options{.form = form};
  int count = 0;
  KernelTag *parts = nullptr;
  // Called in a statement of its own: beside `count` and `parts` as arguments of Take, it might
  // run after they were read.
  const int code = PK_PART_receive(key.c_str(), &options, &count, &parts);
  return Take(code, count, parts);
}

std::vector<KernelTag> KernelRig::SessionParts() {
  int count = 0;
  KernelTag *parts = nullptr;
  const int code = PK_SESSION_ask_parts(&count, &parts);
  return Take(code, count, parts);
}

std::vector<KernelTag> KernelRig::PlacedBodies(KernelTag assembly) {
  int count = 0;
  KernelTag *parts = nullptr;
  const int code = PK_ASSEMBLY_ask_parts(assembly, &count, &parts);
  return Take(code, count, parts);
}

FacetFacts KernelRig::Facet(KernelTag body, double tolerance) {
  const PkFacetOptions options{.hasSurfacePlane = true, .surfacePlane = tolerance};
  PkFacetTables tables{};
  Note(PK_TOPOL_facet(body, &options, &tables));
  FacetFacts facts{.facets = tables.facetCount};
  const auto corner = [&](int fin) {
    const double *point = tables.points + 3 * tables.vertexPoint[tables.finVertex[tables.facetFins[fin]]];
    return Vec3{point[0], point[1], point[2]};
  };
  for (int fin = 0; fin < 3 * tables.facetCount; fin += 3) {
    const Vec3 a = corner(fin), b = corner(fin + 1), c = corner(fin + 2);
    // Signed volume of the tetrahedron between the origin and the facet; over a closed, evenly
    // turned surface the parts outside the body cancel out.
    facts.volume += Dot(Cross(a, b), c) / 6;
    facts.area += Length(Cross(b - a, c - a)) / 2;
    for (const Vec3 &point : {a, b, c}) bbox_AddPoint(facts.box, point);
  }
  for (int fin = 0; fin < tables.finCount; ++fin) facts.openFins += tables.finFin[fin] < 0;
  for (void *table : std::initializer_list<void *>{tables.facetFins, tables.finFin, tables.finVertex,
                                                   tables.vertexPoint, tables.points}) {
    PK_MEMORY_free(table);
  }
  return facts;
}
