// ToolpathPicker: picks motions for the toolpath editor. By its figure: the nearest motion, the chain between two, or
// all that lies in a rectangle, polygon or circle.
//
//   Start<ToolpathPicker>(PickFigure::TwoPoints, *op.toolpath, picked, [this](int record) { ShowRecord(record); });
//
// It fills the ring, has the view highlight that, hands over the number of a record to show, and leaves. It also leaves
// at any hint that the toolpath may change or go; the ring's owner calls EndToolpathPick before the ring does.
#pragma once

#include <functional>

#include "CmdTargets/part/PartView.h"
#include "cfiles/toolpath/edit/clspick.h"
#include "command/base/Interaction.h"

class ToolpathPicker : public PickHandler, private PartView {
 public:
  ToolpathPicker(PickFigure pickFigure, const ClsToolpath &of, ClsPickRing &into, std::function<void(int)> showRecord);

 private:
  void OnPointPicked(const ViewEvent &event) override;
  void OnRegionPicked(const ViewEvent &event, const Trace &region) override;
  void OnUpdate(const Update &update) override;
  void Show(CLumView &view, int index);

  const ClsToolpath &toolpath;
  ClsPickRing &result;
  const std::function<void(int)> onPicked;
  std::optional<ClsMove> chainStart;
};

// If one runs. It may be called at any time.
void EndToolpathPick();
