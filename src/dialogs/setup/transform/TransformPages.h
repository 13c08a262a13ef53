// The pages that ask for a move, a rotation, a mirroring or a scaling, and the one that orients the part. They change
// nothing themselves: on OK the page in front hands its values to the sheet's owner, a command or the toolpath editor.
//
//   OpenTransformSheet(tr("Rotate Selection"), 1188, {TransformPage::Rotate}, {.apply = Apply, .cancel = End});
#pragma once

#include <QString>
#include <functional>

#include "objects/Movement.h"

class CPickPropertySheet;

enum class TransformPage { Move, Rotate, Mirror, Scale };

struct TransformOwner {
  // With no copies the things themselves move; else copy k is moved k times. A mirroring has one copy at most, a
  // scaling none.
  std::function<void(const Movement &, int copies)> apply;
  // In its place after Cancel, and after an OK that moves nothing.
  std::function<void()> cancel = [] {};

  // In which all coordinates are shown and handed over.
  CoordFrame frame;
  double moveStep = 0.1;
  // Of a toolpath, whose scaling takes any factor. Without it the selection is measured, or else all objects.
  std::optional<BoundingBox> toolpathBox;
};

// Modeless; the sheet frees itself once it is closed.
CPickPropertySheet &OpenTransformSheet(const QString &caption, int helpId, std::initializer_list<TransformPage> pages,
                                       const TransformOwner &owner);

// Modal. The frame at the part's centre whose Z axis leaves the chosen face; none after Cancel.
std::optional<CoordFrame> AskOrientation();
