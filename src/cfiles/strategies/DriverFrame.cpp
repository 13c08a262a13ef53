/*
 * Gives the drivers a common frame: a run is logged, can be cancelled, and ends with either a
 * tidied toolpath or an empty one. The work's status passes through the ending step, which may
 * still turn success into NoToolpath. The other functions are checks, remarks and arc fitting that
 * a driver calls for itself.
 */
#include "cfiles/strategies/DriverFrame.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/ClsArc.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/tools/MTOOL.h"

namespace {

void Log(std::string line, std::string_view name, int blanks) {
  constexpr int kAsterisks = 35;
  appsup_LogWrite(line.append(name).append(blanks, ' ').append(kAsterisks, '*'));
}

}  // namespace

// The log lines are copied, but the name is only a view, so its text must outlive this object.
LoggedDriver::LoggedDriver(const DriverLog &lines) : log(lines) { Log("Starting ", log.name, log.blanksAtStart); }
LoggedDriver::~LoggedDriver() { Log("Ending ", log.name, log.blanksAtEnd); }

Status path_RunDriver(const DriverLog &log, ClsToolpath &toolpath, const std::function<Status()> &work) {
  const LoggedDriver logged(log);
  // Declared after the log object and so destroyed before it: the "Ending" line is written once
  // the run can no longer be cancelled.
  const Abortable busy;
  return path_EndRun(status_Guard(work), toolpath);
}

Status path_EndRun(Status status, ClsToolpath &toolpath) {
  if (status == Status::Ok) {
    cls_RemoveInvalidRecords(toolpath);
    cls_RemoveRepeatedMarkers(toolpath);
    // Looked up after the clean-up, which may have removed records. The changed status then also
    // empties the toolpath below.
    if (!cls_FirstPositionRecord(toolpath)) status = Status::NoToolpath;
  }
  if (status != Status::Ok) cls_ClearRecords(toolpath);
  return status;
}

Status path_RequireMoves(const ClsToolpath &toolpath) {
  ClsMoveEnd start;
  return cls_GetFirstMove(toolpath, start) == Status::Ok ? Status::Ok : Status::NoToolpath;
}

Status path_CheckTolerances(const MopCutParams &cut) {
  // One sum tests all three: an infinity or a NaN in any of them makes it not finite. Stock may be
  // negative, and one tolerance may be 0 if the other is large enough.
  const bool sound = cut.intol >= 0 && cut.outtol >= 0 && std::isfinite(cut.intol + cut.outtol + cut.stock);
  return sound && std::max(cut.intol, cut.outtol) >= kPointTolerance ? Status::Ok : Status::BadTolerances;
}

void path_RemarkShank(const MillToolRecord &tool, bool rubs) {
  const char *text =
      rubs ? "The shank has a diameter of %1, and would touch the part above the flutes, so material stays."
           : "The shank has a diameter of %1, and would touch the part above the flutes. It keeps off, and material "
             "stays.";
  remarks_Add({0, text, {text_Format("%.4g", 2 * MTOOL_ShankRadius(tool))}});
}

void path_RemarkShankInStock(const MillToolRecord &tool, double depth) {
  remarks_Add(
      {0,
       "The shank has a diameter of %1, and goes up to %2 deep into material that earlier operations have left above "
       "the part.  Cut that material first.",
       {text_Format("%.4g", 2 * MTOOL_ShankRadius(tool)), text_Format(bs_IsMetric() ? "%.1f" : "%.2f", depth)}});
}

Status path_FitArcs(ArcFitting fitting, const MopCutParams &cut, ClsToolpath &toolpath) {
  if (cut.arcFitFlags == 0 || !(cut.arcFitTolerance >= kPointTolerance)) return Status::Ok;
  ClsArcParams params = ClsArc_ParamsFor(cut.arcFitTolerance);
  params.fitXY = (cut.arcFitFlags & kFitArcsInXY) != 0;
  params.fitXZ = (cut.arcFitFlags & kFitArcsInXZ) != 0;
  params.fitYZ = (cut.arcFitFlags & kFitArcsInYZ) != 0;
  // Returns before the block's limits are read, so passes keep those that come with the tolerance.
  if (fitting == ArcFitting::Passes) return ClsArc_FitByPlanes(params, toolpath);

  // A limit that is zero or tiny counts as not set, and leaves the value from the tolerance.
  if (cut.arcMinLength > kPointTolerance) params.minArcLength = cut.arcMinLength;
  if (cut.arcMaxRadius > kPointTolerance) params.maxRadius = cut.arcMaxRadius;
  params.sparesRamps = true;
  // With only two of the planes asked for, arcs are still fitted plane by plane.
  const bool anyPlane = params.fitXY && params.fitXZ && params.fitYZ;
  return anyPlane ? ClsArc_FitAnyPlane(params, toolpath) : ClsArc_FitByPlanes(params, toolpath);
}
