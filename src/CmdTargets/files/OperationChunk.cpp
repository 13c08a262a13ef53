/*
 * Turns the pointers by which operations name their tool and regions into places in a list, and
 * back again. Writing numbers all tools and curves first and then looks up what each operation
 * points to. Reading goes the other way and needs the finished lists of tools and curves, in the
 * order in which the file holds them. What can't be matched travels as a missing place, so that
 * the operation still knows that something was lost.
 */
#include "CmdTargets/files/OperationChunk.h"

#include <limits>
#include <unordered_map>

#include "cfiles/base/files/archive.h"

namespace {

// Places by address; kNone for what was not added.
class Places {
 public:
  static constexpr std::int32_t kNone = -1;

  // The size is taken before the insertion, so the first thing gets 0, the next 1. Add each
  // address once: a second time changes nothing, and the places after it would fall behind those
  // in the list.
  void Add(const void *thing) { placeOf.emplace(thing, placeOf.size()); }
  std::int32_t Of(const void *thing) const {
    const auto found = placeOf.find(thing);
    return found == placeOf.end() ? kNone : found->second;
  }

 private:
  std::unordered_map<const void *, std::int32_t> placeOf;
};

// Needs `op.regions` as soon as there are places. With three curves, none of them null, the places
// 0, 5 and -1 give one trace and a `lost` of 2.
void Resolve(const std::vector<std::int32_t> &places, const OwnedObjects &curves, MopRecord &op) {
  for (const std::int32_t place : places) {
    if (place >= 0 && place < std::ssize(curves) && curves[place]) {
      op.regions->traces.push_back(curves[place]->GetTrace());
    } else {
      ++op.regions->lost;
      // An id above that of the operation marks the regions as newer, which puts the operation out
      // of date. The largest id has no successor and would overflow.
      if (op.id < std::numeric_limits<ObjectId>::max()) op.regions->id = op.id + 1;
    }
  }
}

}  // namespace

Status WriteOperations(OutputFile &file, Toolpaths toolpaths, const OperationRing &operations, const ToolList &tools,
                       const ObjectList &curves) {
  Places toolPlaces, curvePlaces;
  for (const ToolEntry &tool : tools) toolPlaces.Add(&tool);
  // Operations point to traces, not to the curves that own them, so the trace is the key.
  for (const MGraphic *curve : curves) curvePlaces.Add(curve->GetTrace());
  archive_WriteCount(ring_Count(operations), file);
  for (const Owned<MopRecord> &op : operations) {
    MopReferences references{.tool = toolPlaces.Of(op->tool)};
    if (op->regions) {
      for (const Trace *region : op->regions->traces) references.regionIds.push_back(curvePlaces.Of(region));
      // Lost regions follow the known ones: traces at places 4 and 1 with one lost give 4, 1, -1.
      // Resolve counts them again on reading.
      references.regionIds.insert(references.regionIds.end(), op->regions->lost, Places::kNone);
    }
    QX_TRY(mop_WriteOp(file, toolpaths, *op, references));
  }
  return file.status();
}

Status ReadOperations(InputFile &file, Toolpaths toolpaths, const ToolList &tools, const OwnedObjects &curves,
                      OperationRing &operations) {
  std::int32_t count = 0;
  QX_TRY(archive_Read(count, file));
  operations = {};
  // A count of 0 or below reads nothing and is Ok. Each operation is appended once it is complete,
  // so an error leaves those before it in the ring.
  while (count-- > 0) {
    MopReferences references;
    Owned<MopRecord> op;
    QX_TRY(mop_ReadOp(file, toolpaths, references, op));
    op->tool = bslist_GetAt(tools, references.tool);
    Resolve(references.regionIds, curves, *op);
    ring_Append(operations, std::move(op));
  }
  return Status::Ok;
}
