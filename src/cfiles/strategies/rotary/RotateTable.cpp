/*
 * Writes a turn of the table, after a transfer to the retract point if one is given, so the tool
 * is away before the part moves.
 */
#include "cfiles/strategies/rotary/Path4.h"
#include "cfiles/toolpath/clsbuild.h"

void path_RotateTable(const std::optional<Vec3> &retractPoint, ClsTableAxis axis, const Vec3 &centre,
                      const MopRotateParams &rotation, ClsToolpath &toolpath) {
  const LoggedDriver logged({"4thAxisTableRotate"});
  if (retractPoint) cls_AddLinkGoto(FeedClass::Transfer, *retractPoint, toolpath);
  cls_AddRotateTable(axis, centre, {rotation.angle, rotation.direction != 0}, toolpath);
}
