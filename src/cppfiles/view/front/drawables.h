// What the toolpath editor and its pickers show over the scene. The view owns one of each.
#pragma once

#include <optional>
#include <vector>

#include "CmdTargets/part/hints.h"
#include "cfiles/toolpath/edit/clspick.h"

// Picked pieces of a toolpath, in the selection's colour. It keeps their lines, and no pointer into the toolpath.
class ToolpathHighlight {
 public:
  // The entries are read in pairs. Without a toolpath their positions are the world's.
  void Show(const ClsToolpath *toolpath, const ClsPickRing &picked);
  void Clear() { pieces.clear(); }

  const std::vector<std::vector<Vec3>> &GetPieces() const { return pieces; }

 private:
  std::vector<std::vector<Vec3>> pieces;
};

// The current operation's tool at a position of its toolpath: in the world, with the axis in the toolpath's frame.
// HintToolMarker shows it, HintToolMarkerOff and HintErasePreview take it away.
using ToolMarker = std::optional<ToolMarkerPose>;
