// Workbench: puts part, stock and regions into the machining frame of an operation, and has its toolpath computed.
//
// The copies in that frame and the projections on them are kept for the next operation, as long as part, stock and
// frame stay the same.
#pragma once

#include "CmdTargets/part/PartModel.h"
#include "cfiles/strategies/Job.h"

class Workbench : PartView {
 public:
  explicit Workbench(PartModel &model) : PartView(model), part(model) {}

  // Computes the toolpath of the record, whose regions are the part's own curves, in the world. `op` is the operation
  // of the part for which the record stands, or null for a new one. With `rest`, a state of the simulation, the stock
  // is what was left then. Failures are returned, and not reported.
  Status Compute(const MopRecord *op, StockStateFile *rest, MopRecord &record);

  // Keep one of these while several operations are generated in one go: toolpaths that are made meanwhile don't count
  // as accepted by the user.
  class Run {
   public:
    explicit Run(Workbench &workbench) : acceptedUntil(workbench.acceptedUntil) { acceptedUntil = NextObjectId(); }
    ~Run() { acceptedUntil = Workpiece::kAllAccepted; }
    Run(const Run &) = delete;
    Run &operator=(const Run &) = delete;

   private:
    ObjectId &acceptedUntil;
  };

 private:
  void OnUpdate(const Update &update) override;
  void SetFrame(const CoordFrame &frame);
  Status PlacePart();
  Status PlaceStock();
  Status ComputeOnRest(StockStateFile &rest, MopRecord &record);
  Status ComputeInFrame(MopRecord &record);

  PartModel &part;
  Owned<Geom> partInFrame;  // null in the world's frame
  ObjectId partStamp = 0;
  Owned<StockRecord> stockInFrame;
  BoundingBox stockBox;  // in the world, when it was copied
  ObjectId acceptedUntil = Workpiece::kAllAccepted;
  Workpiece workpiece;  // its projections point to the two above, so it ends first
};
