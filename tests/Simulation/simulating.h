// Running the cutting simulation and measuring what it leaves, for tests, benchmarks and lab.
#pragma once

#include <array>
#include <vector>

#include "MWorksInterface/MWInterface.h"
#include "Simulation/SimRun.h"
#include "cfiles/base/host/StockScene.h"

enum class ModelChoice { Voxel, Polygonal, Map };

// Starts the kit, fills the host table, and gives the stock a model with an initial state in the test's folder.
Status StartModel(ModelChoice choice, int quality, Geom *part, StockRecord &stock);

// Cuts the operation and, when it was shown to its end, saves its state.
Status SimulateAndSave(const SimJob &job, MopRecord &op, SimOutcome &outcome);

struct Clash {
  bool ofHolder;
  Vec3 position;  // of the marked record, in the world
};
std::vector<Clash> ClashesOf(const MopRecord &op);

// What the view is given of the stock's model; that of the kit must be its newest.
using Facets = std::vector<StockFacet>;
Facets DrawnFacets(const StockRecord &stock);

double VolumeOf(std::span<const StockFacet> facets);
double VolumeLeft(const StockRecord &stock);

// The area in each band of the comparison, from the deepest gouge up. The model is left showing the bands.
using BandAreas = std::array<double, kComparisonBands>;
Status MeasureBands(double tolerance, const Geom &part, StockRecord &stock, BandAreas &areas);
