// CToolShapeDlg: the fields and the picture of one tool type, inside the Create/Select Tool dialog.
#pragma once

#include "CmdTargets/part/ToolTypes.h"
#include "classlib/forms/Form.h"

class CToolShapeDlg : public Form {
 public:
  CToolShapeDlg(const ToolType &shownType, UnitMode units, Action onNameEdited);

  const ToolType &type;

  void LoadTool(const ToolEntry &tool);
  ToolValues Values() const;

  // Reads the file of a user-defined tool. Null for the other types, and when the file gives no curve.
  const Trace *ReadProfile();

 private:
  Dialog Describe() override;
  void UpdateControls() override;
  QWidget *FillPlaceholder(int id) override;
  void Browse();
  Number FieldOf(const ToolField &field);
  void FollowDiameter();

  const UnitMode unit;
  ToolValues values;
  QString name, profileFile;  // as they are typed
  // Of a tap. The own pitch is that of a fine thread, which was typed for it earlier.
  std::optional<double> typedPitch, ownPitch;
  bool isDiameterTyped = false;
  Owned<Trace> profile;
  Action nameEdited;
};
