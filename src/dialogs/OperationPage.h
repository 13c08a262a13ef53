// OperationPage: the base of the pages of the machining sheets. To a property page it adds the parameter blocks, the
// pictures of dialogs/pictures and picking in the 3D view.
#pragma once

#include <memory>

#include "classlib/forms/CPropertyPage.h"
#include "dialogs/BlockTies.h"
#include "dialogs/SheetScene.h"

struct PointPicker;

class OperationPage : public CPropertyPage, public BlockTies {
 public:
  explicit OperationPage(QString tabTitle);
  ~OperationPage() override;

  // Set before loading.
  SheetScene scene;

  // A button for a pick sheet: the sheet steps aside, and when the user has picked a point `take` puts it into the
  // members, which are then shown. Without a point nothing changes.
  using TakePoint = std::function<void(const Vec3 &)>;
  Button PickButton(int id, const QString &toolTip, TakePoint take);
  // The same for a height, which the user shows by an edge or a face.
  Button HeightButton(int id, const QString &toolTip, TakePoint take);

  void OnPickFinished(bool picked, Vec3 point) override;
  void Close() override;

 protected:
  Drawing FindPicture(int number) const override;
  enum class PickFor { Point, Height };
  // What such a button does.
  void PickPoint(TakePoint take, PickFor purpose = PickFor::Point);

 private:
  std::unique_ptr<PointPicker> picker;  // while a pick is under way
  TakePoint takePoint;
};
