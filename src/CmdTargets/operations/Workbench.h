// Workbench: puts part, stock and regions into the machining frame of an operation, and has its toolpath computed.
//
// What that takes, the copies in a frame and the projections on them, is kept for the next operation, as long as part,
// stock and frame stay.
#pragma once

#include "CmdTargets/part/PartModel.h"
#include "cfiles/strategies/Job.h"

class Workbench : PartView {
 public:
  explicit Workbench(PartModel &model) : PartView(model), part(model) {}

  // Gives the record a toolpath; its regions are the part's curves, in the world. It stands for an operation of the
  // part, or for a new one if that is null. With `rest`, a state of the simulation, the stock is what had been left
  // then. It reports nothing.
  Status Compute(const MopRecord *op, StockStateFile *rest, MopRecord &record);

  // While one is there, all is generated in one go, without the user's word.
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
