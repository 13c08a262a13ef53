// The 3D view with selection and commands, seen from above: 10 pixels to the millimetre, the origin in the middle.
#pragma once

#include "command/base/Interaction.h"
#include "cppfiles/view/ViewRig.h"

struct PickRig : ViewRig {
  explicit PickRig(QSize viewSize = {480, 360});

  MGraphic *AddCurve(Owned<Trace> trace);
  ObjectList Selected() const { return doc.database.GetObjects(kSelectedObjects); }
  // Whether a single click would select.
  bool Selects() const;

  void ClickAt(const Vec3 &point, Qt::KeyboardModifiers modifiers = {}, Qt::MouseButton button = Qt::LeftButton);
  void RightClickAt(const Vec3 &point) { ClickAt(point, {}, Qt::RightButton); }
  void Press(Qt::Key key);
  void Escape() { frame.RouteCommand(32880); }
  void Enter(const QString &line);
  // Of the command line.
  QString History() const;
  QString InputText() const;

  Interaction interaction{doc, frame};
};
