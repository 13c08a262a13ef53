// "Define Bounds": a rectangle round the part or the stock in a chosen plane, for "Create Bounding Region" and "Parting
// Plane". It is the only page of a pick sheet; its command tells it what it needs of the document.
#pragma once

#include <QStringList>

#include "dialogs/CPickPropertySheet.h"
#include "dialogs/OperationPage.h"

struct Bounds {
  double xOffset = 0, yOffset = 0, zValue = 0;
  BoundingBox box;  // as seen in the frame
  CoordFrame frame;
};

struct BoundsCommand {
  struct Csys {
    QString name;
    CoordFrame frame;
  };

  bool metric = true;
  std::vector<Csys> systems;
  std::int32_t mcsIndex = 0;  // one of them
  CoordFrame constructionPlane;
  // Each is asked once for a frame. Without a stock the second is empty.
  std::function<BoundingBox(const CoordFrame &)> partBox, stockBox;

  // Choosing a system moves the MCS onto it; Cancel moves it back.
  std::function<void(const CoordFrame &)> setMcs;
  std::function<void(const Bounds &)> applyBounds;
  Action abort;
};

class CPartingPlaneDlg : public OperationPage {
 public:
  // Opens the modeless sheet, which frees itself once it is closed.
  static CPickPropertySheet &OpenSheet(const QString &caption, BoundsCommand command);

  explicit CPartingPlaneDlg(BoundsCommand owner);

 private:
  enum class Alignment { Csys, ConstructionGrid };
  enum class Source { Part, Stock };
  enum class Elevation { Middle, Highest, Lowest, Picked };
  struct Boxes {
    CoordFrame frame;
    BoundingBox part, stock;
  };

  Dialog Describe() override;
  Group AlignmentGroup();
  Group ElevationGroup();
  void UpdateControls() override;
  void OnInitDialog() override { SelectBox(); }
  void OnOK() override { command.applyBounds(bounds); }
  void OnCancel() override;
  void SelectBox();
  Boxes BoxesIn(const CoordFrame &frame);

  BoundsCommand command;
  std::int32_t csys;
  Alignment alignWith = Alignment::Csys;
  Source boundsFrom = Source::Part;
  Elevation elevation = Elevation::Middle;
  Bounds bounds;
  std::vector<Boxes> knownBoxes;
};
