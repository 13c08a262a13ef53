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

  ToolValues values;
  QString name, profileFile;  // as they are typed
  Owned<Trace> profile;
  Action nameEdited;
};
