// OriginPage: the base of the pages that choose an origin: at a point of the part's or the stock's box, typed, or
// picked.
#pragma once

#include <array>

#include "dialogs/OperationPage.h"
#include "dialogs/pictures/stocks.h"

Vec3 PointOfBox(const BoundingBox &box, BoxPoint point);

// The options for the height of a box point, and the nine for its place seen from above. `then` follows every click.
Group DescribeFaces(const QString &title, const std::array<QString, 3> &names, BoxPoint &point, const Action &then);
Group DescribePositions(const QString &title, const QString &west, const QString &east, BoxPoint &point,
                        const Action &then);

class OriginPage : public OperationPage {
 protected:
  using OperationPage::OperationPage;

  // Boxes are measured in this frame from now on, and its origin is shown.
  void WorkIn(const CoordFrame &frame);
  Column DescribeOrigin();
  void UpdateControls() override;
  virtual void OnOriginChanged() {}
  bool IsPicked() const { return source == Source::Pick; }
  bool IsOnPartBox() const { return source == Source::PartBox; }

  Vec3 origin;  // in the world

 private:
  enum class Source : std::int32_t { PartBox = 1, StockBox = 2, Pick = 3 };

  void TakeBoxPoint();

  Source source = Source::Pick;
  BoxPoint point;
  CoordFrame workingFrame;
  BoundingBox partBox, stockBox;
};
