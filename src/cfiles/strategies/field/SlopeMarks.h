// Where the part is steep: marks on a grid of cells, and the stretches of passes that lie in them.
#pragma once

#include "cfiles/strategies/field/Field.h"

struct SlopeMarks {
  Vec3 origin;  // the middle of the first cell
  double step = 0;
  int columns = 0, rows = 0;
  std::vector<std::uint8_t> cells;  // column by column

  bool Has(const Vec3 &place) const;
};

// Gives the slope at a contact with this normal, in degrees.
using SlopeMeasure = std::function<double(const Vec3 &normal)>;

// For each measure, the cells within a step of where it reaches the limit. The rows and columns of the box are laid
// onto the part as whole lines, so a strip narrower than the step is found too. It fills the phase of the progress bar.
// BadArgument for an empty box; Aborted.
Status path_MarkSlopes(PathRun &run, double step, const BoundingBox &box, std::span<const SlopeMeasure> measures,
                       double limit, std::vector<SlopeMarks> &marks);

// Replaces polylines by their stretches in marked cells. Gaps shorter than `gap` are bridged, and what is then still
// shorter than that is dropped. A closed piece is not cut at its start.
void path_SplitByMarks(const SlopeMarks &marks, double gap, TraceList &pieces);
