// The forms of `lab mill` that come from the cutting simulation: the stock that is left as *.stl, and as a picture,
// *.stock.png. Either prints the clashes, the volume and, after `compare`, the areas of the bands.
#include <cstdio>

#include "Simulation/simulating.h"
#include "cfiles/base/text/text.h"
#include "lab/mill.h"
#include "lab/shade.h"

namespace {

// The simulation looks for earlier states in a ring that owns the operations.
class LentRing {
 public:
  explicit LentRing(MillJob &lender) : job(lender) {
    for (JobOperation &operation : job.operations) ring_Append(ring, std::move(operation.record));
  }
  ~LentRing() {
    auto operation = job.operations.begin();
    for (Owned<MopRecord> &record : ring) operation++->record = std::move(record);
  }

  OperationRing ring;

 private:
  MillJob &job;
};

ModelChoice ChoiceOf(const JobSimulation &wanted) {
  return wanted.kind == CutSimKind::HeightMap ? ModelChoice::Map
         : wanted.polygonal                   ? ModelChoice::Polygonal
                                              : ModelChoice::Voxel;
}

void StockAroundPart(MillJob &job) {
  if (!job.part) lab_Fail("the job has neither stock nor part to simulate");
  lab_Check(
      stock_Create(job.metric, StockKind::PartBox, job.part->box, {}, {}, {}, {}, {}, kStockWithoutFile, job.stock),
      "the stock");
}

void CutOperations(MillJob &job) {
  const LentRing lent(job);
  int number = 0;
  for (const Owned<MopRecord> &op : lent.ring) {
    const std::string subject = text_Format("operation %d", ++number);
    SimOutcome outcome;
    lab_Check(SimulateAndSave({*job.stock, lent.ring, job.simulation.quality}, *op, outcome), subject);
    if (outcome == SimOutcome::NotShown) lab_Fail("the stock model cannot show " + subject);
    for (const auto &[ofHolder, at] : ClashesOf(*op))
      std::printf("clash %d %s %.4f %.4f %.4f\n", number, ofHolder ? "holder" : "tool", at.x, at.y, at.z);
  }
}

void PrintBands(MillJob &job) {
  BandAreas areas;
  lab_Check(MeasureBands(job.simulation.compareTolerance, *job.part, *job.stock, areas), "the comparison");
  std::printf("bands %.6f %.6f %.6f %.6f %.6f\n", areas[0], areas[1], areas[2], areas[3], areas[4]);
}

void Simulate(MillJob &job) {
  const JobSimulation &wanted = job.simulation;
  const bool compares = wanted.compareTolerance > 0;
  if (compares && (!job.part || wanted.kind != CutSimKind::Kit)) lab_Fail("compare needs a part, and no height map");
  if (!job.stock) StockAroundPart(job);
  lab_Check(StartModel(ChoiceOf(wanted), wanted.quality, job.part.get(), *job.stock), "the model");
  CutOperations(job);
  std::printf("volume %.6f\n", VolumeLeft(*job.stock));
  if (compares) PrintBands(job);
}

void WriteStl(MillJob &job, const std::string &path) {
  lab_Check(CutSim_ExportStockStl(job.metric ? 0.1 : 0.01, *job.stock, path), path);
}

void WritePicture(MillJob &job, const std::string &path) {
  lab_Check(ShadedPicture(DrawnFacets(*job.stock)).Save(path), path);
}

const MillWriter kStlWriter{".stl", WriteStl, Simulate};
const MillWriter kPictureWriter{".stock.png", WritePicture, Simulate};

}  // namespace
