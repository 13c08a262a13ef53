// Part, stock and regions as a driver needs them after the table was turned or the machining frame was set: as copies
// in that frame. What is in the world stays as it is.
#pragma once

#include "cfiles/contact/stock/stock.h"
#include "cfiles/machining/mop.h"

// Both fail as mesh_Copy does. Of a stock the shape alone is copied, without files and model.
Status job_CopyIntoFrame(const Geom &geom, const CoordFrame &frame, Owned<Geom> &copy);
Status job_CopyIntoFrame(const StockRecord &stock, const CoordFrame &frame, Owned<StockRecord> &copy);

// While it lives the record's regions are copies in the frame.
class RegionsInFrame {
 public:
  RegionsInFrame(const CoordFrame &frame, MopRecord &lent);
  ~RegionsInFrame() { record.regions = std::move(own); }

 private:
  MopRecord &record;
  std::optional<MopRegionList> own;
  TraceList copies;
};
