// CSelectionMan: what a pick may select, and how it changes the selection, which is the database's. Every routine here
// tells the views.
//
//   CSelectionMan &selection = Interaction::Get().selectionMan;
//   selection.typeFlags[row] = false;  // holds from the next click on
//   selection.SelectAll(kKindCurve);
#pragma once

#include <array>
#include <memory>

#include "cfiles/base/host/usermessage.h"
#include "command/base/picking/PickHandler.h"
#include "objects/MObjectList.h"
#include "objects/Picking.h"

class PartModel;
class QWidget;

struct SelectableType {
  UserText name;
  KindFlags kind = 0;
};

// In place of a type mask: that of the user's filter.
inline constexpr KindFlags kFilteredTypes = 0;

enum class SelectionChange { Replace, Toggle };

class CSelectionMan {
 public:
  static constexpr int kTypeCount = 6;
  // "Polyline" stands for every curve.
  static const std::array<SelectableType, kTypeCount> kTypes;

  explicit CSelectionMan(PartModel &model);

  // The user's filters.
  std::array<bool, kTypeCount> typeFlags;
  decltype(PickFilter::colors) colorFilter;
  PickFilter GetFilter(KindFlags typeMask = kFilteredTypes) const;

  // What "Select Holes" had last.
  double holeMinRadius = 0, holeMaxRadius = 0;
  bool holeUseRadiusRange = false, holeCoplanarOnly = false;

  // What lies under the pixel: one object or none. Among several the user chooses, and may give up: then nothing.
  std::optional<ObjectList> PickAt(const CViewport &camera, WindowPoint pixel, KindFlags typeMask) const;
  ObjectList PickInside(const CViewport &camera, const Trace &region, KindFlags typeMask) const;

  void Select(const ObjectList &objects, SelectionChange change = SelectionChange::Replace);
  void Deselect(const ObjectList &objects);
  // The Stock tab may be hiding it, and what is hidden can't be selected.
  void ShowPart();
  // Shows the part, and adds what passes the filters.
  void SelectAll(KindFlags typeMask = kFilteredTypes);
  void SelectNone(KindFlags kinds = kKindCurve | kKindSurface);
  // What is selected, but can't be seen.
  ObjectList GetHidden() const;
  // Before a command changes the selection: what the user can't see stays as it is.
  void DeselectHidden();

  // Delete, Cut and Copy belong to what has the keyboard. After Select > All that is the view, with the whole part. So
  // from then on each new operation takes the keyboard, and keeps it while the view is turned, until a plain click
  // selects something in the view.
  void LetOperationsTakeKeyboard(bool let);
  // For the tree of the operations, when there is a new one.
  void OfferKeyboard(QWidget &operations) const;

 private:
  void Tell(const ChangeTriple &surfaces, const ChangeTriple &curves);

  PartModel &part;
  bool operationsTakeKeyboard = false;
};

// ObjectPickHandler: selects what a Point, Rectangle or Polygon picks. With Ctrl it toggles.
class ObjectPickHandler : public PickHandler {
 public:
  explicit ObjectPickHandler(PickFigure pickFigure, KindFlags types = kFilteredTypes)
      : PickHandler(pickFigure), typeMask(types) {}

 protected:
  // The selection has changed. It may be that nothing was picked.
  virtual void Finish(const ObjectList & /*picked*/) {}

  bool accumulates = false;  // as if Ctrl were held

 private:
  void OnPointPicked(const ViewEvent &event) override;
  void OnRegionPicked(const ViewEvent &event, const Trace &region) override;
  void Take(const ViewEvent &event, const ObjectList &picked);

  const KindFlags typeMask;
};

// The one that has the view while nothing else does. A rectangle or polygon serves once; then single clicks go on.
std::unique_ptr<PickHandler> MakeSelectionHandler(PickFigure figure);
