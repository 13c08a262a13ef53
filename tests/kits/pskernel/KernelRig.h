// A running kernel whose files are in memory, and what its answers are worth. One at a time.
//
//   KernelRig kernel;
//   kernel.files["knob"] = data.Write();
//   const std::vector<KernelTag> parts = kernel.Receive("knob");
#pragma once

#include <map>
#include <string>
#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "kits/pskernel/pskernel.h"

// What the tables of a body say.
struct FacetFacts {
  int facets = 0;
  int openFins = 0;
  double volume = 0, area = 0;
  BoundingBox box;
};

class KernelRig {
 public:
  KernelRig();
  ~KernelRig();
  KernelRig(const KernelRig &) = delete;
  KernelRig &operator=(const KernelRig &) = delete;

  std::map<std::string, std::string> files;  // by key
  int openFiles = 0;
  long allocations = 0;  // that were not freed

  // Empty after a failure, which is then in `error` and `reason`.
  std::vector<KernelTag> Receive(const std::string &key, PkForm form = kPkText);
  std::vector<KernelTag> SessionParts();
  std::vector<KernelTag> PlacedBodies(KernelTag assembly);
  FacetFacts Facet(KernelTag body, double tolerance = 1e-5);

  int error = 0;
  std::string reason;

 private:
  void Note(int code);
  std::vector<KernelTag> Take(int code, int count, KernelTag *tags);
};
