// SheetScene: what a sheet is told of the document, besides the blocks that it edits.
#pragma once

#include <functional>

#include "cfiles/base/geometry/bbox.h"

struct MopRotateParams;

struct SheetScene {
  bool metric = true;
  BoundingBox part;          // its ends stand in for heights and limits that a block leaves open; may be empty
  bool isDrawing = false;    // without a 3D part, which could tell sides and depths
  bool rotaryAboutX = true;  // else about Y

  // The operation's frame, in which its heights are measured. It may change while a modeless sheet is open.
  std::function<CoordFrame()> frame = [] { return CoordFrame{}; };
  // Where the depth counts from without "Top (T)": the height of the curve round or beside a point, or of a higher
  // island in that curve if islands count. All is in the frame.
  std::function<double(const Vec3 &point, bool countIslands)> curveTop = [](const Vec3 &, bool) { return 0.0; };

  // Rotate Table shows every change in the view, and says at the end whether the user kept it. Both may be empty.
  std::function<void(const MopRotateParams &)> previewRotation;
  std::function<void(bool kept)> endRotationPreview;

  // What a spin of a length steps by where the step follows the part's unit.
  double LengthStep() const { return metric ? 1.0 : 0.1; }
  // The part's box, or one of no size at the origin.
  BoundingBox PartOrOrigin() const { return bbox_IsValid(part) ? part : BoundingBox{{}, {}}; }
};
