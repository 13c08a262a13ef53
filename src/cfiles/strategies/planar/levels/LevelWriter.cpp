/*
 * Puts the levels of several regions into cutting order and turns their passes into toolpath
 * records. Ordering only moves levels between lists, and each resulting run is then written from
 * its head on. Writing collects the nests of a run and frees each one once its passes are
 * recorded, so a run can't be written twice. An abort stops between two nests and leaves the
 * records made so far in the toolpath.
 */
#include "cfiles/strategies/planar/levels/LevelWriter.h"

#include <map>

#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/links/PassWriter.h"

namespace {

// Takes the highest waiting level each time, so every region's own list must run from high to low.
// The sign of the place settles ties. For A and B with levels at -1 and -2, A waits again as -3
// and B as -4 with Back, so B2 comes before A2; with Round they wait as 3 and 4.
ZLevels MergeByHeight(LevelTurn turn, const InnerFirst *innerFirst, RegionLevels regions) {
  std::map<std::pair<double, int>, int> waiting;  // by depth, then by their place in the queue
  int places = 0;
  const auto queue = [&](int region, int end) {
    const ZLevels &levels = regions[region];
    if (!levels.empty()) waiting[{-levels.head->height, end * ++places}] = region;
  };
  for (int i = 0; i < std::ssize(regions); ++i) queue(i, 1);
  ZLevels merged;
  while (!waiting.empty()) {
    std::vector<int> equallyHigh;
    for (const double depth = waiting.begin()->first.first;
         !waiting.empty() && waiting.begin()->first.first == depth;) {
      equallyHigh.push_back(waiting.extract(waiting.begin()).mapped());
    }
    if (innerFirst) equallyHigh = innerFirst->Order(equallyHigh);
    for (const int region : equallyHigh) {
      bslist_Append(bslist_PopHead(regions[region]), merged);
      queue(region, turn == LevelTurn::Back ? -1 : 1);
    }
  }
  return merged;
}

// Writes the passes of some nests, and frees them as it goes, to make room for their records.
Status WriteNests(const std::vector<NestTree *> &nests, bool keepCompensation, PlanarRun &run) {
  const ClsRecord *since = bslist_GetLast(run.toolpath.records);
  for (NestTree *nest : nests) {
    if (appsup_CheckAbort()) return Status::Aborted;
    if (path25_HasPasses(*nest)) passlink_WritePassTree(MotionCode::ZLevel, *nest, run.transferHeight, run.toolpath);
    trace_FreeNestTree(*nest);
    // When compensation is kept, only the last nest ends it, for all records since the start.
    if (keepCompensation && nest != nests.back()) continue;
    passlink_EndCompensation(since, run.toolpath);
    since = bslist_GetLast(run.toolpath.records);
  }
  return Status::Ok;
}

Status WriteRun(ZLevels &levels, bool keepCompensation, PlanarRun &run) {
  std::vector<NestTree *> first, afterwards;
  for (ZLevel &level : levels) {
    first.push_back(&level.nest);
    (run.cut.finishAfterRoughing ? afterwards : first).push_back(&level.finishNest);
  }
  QX_TRY(WriteNests(first, keepCompensation, run));
  return WriteNests(afterwards, keepCompensation, run);
}

}  // namespace

bool path25_HasPasses(const NestTree &nest) {
  bool found = false;
  tracenest_ForEachNode(nest, [&](const NestNode &node, int) { found = found || !node.passLists.empty(); });
  return found;
}

RegionLevels path25_OrderLevels(const RunOrder &order, RegionLevels regions) {
  const auto &[regionFirst, turn, innerFirst, finishesApart] = order;
  RegionLevels runs;
  if (regionFirst) {
    if (!innerFirst) return regions;
    // Each region is moved out, so the order must name every one exactly once; one left out would
    // not be cut.
    for (const int region : innerFirst->Order()) runs.push_back(std::move(regions[region]));
    return runs;
  }
  std::vector<int> groups(regions.size());
  if (innerFirst && finishesApart) groups = innerFirst->Groups();
  std::map<int, RegionLevels> byGroup;
  for (std::size_t i = 0; i < regions.size(); ++i) {
    // A group has a slot for every region, so that an index still means the same region to
    // `innerFirst`. Slots of other groups stay empty and are never queued.
    RegionLevels &group = byGroup.try_emplace(groups[i], regions.size()).first->second;
    group[i] = std::move(regions[i]);
  }
  for (auto &[number, group] : byGroup) runs.push_back(MergeByHeight(turn, innerFirst, std::move(group)));
  return runs;
}

Status path25_WriteRuns(RegionLevels runs, bool keepCompensation, PlanarRun &run) {
  for (ZLevels &levels : runs) QX_TRY(WriteRun(levels, keepCompensation, run));
  QX_TRY(path_FitArcs(ArcFitting::Passes, run.cut, run.toolpath));
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

Status path25_WriteLevels(RegionLevels regions, PlanarRun &run) {
  return path25_WriteRuns(path25_OrderLevels({.regionFirst = run.cut.regionFirst != 0}, std::move(regions)), false,
                          run);
}
