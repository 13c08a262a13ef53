// Create/Select Tool. It changes the part's tool list at once; OK only chooses the current tool.
#include <QButtonGroup>
#include <QLabel>
#include <QToolBar>
#include <QToolButton>
#include <list>

#include "classlib/controls/Embedded.h"
#include "classlib/controls/Table.h"
#include "classlib/controls/Text.h"
#include "classlib/controls/numbertext.h"
#include "classlib/forms/CDialog.h"
#include "classlib/look/Look.h"
#include "classlib/look/icons.h"
#include "classlib/recordtext.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/SheetFrame.h"
#include "dialogs/setup/setup.h"
#include "dialogs/setup/tools/CToolShapeDlg.h"
#include "dialogs/setup/tools/ToolPicture.h"

namespace {

// Named because UpdateControls enables the same buttons that Describe creates.
constexpr ControlId kSaveNew{1234}, kSaveEdits{1122}, kDelete{1236};
constexpr int kMostFlutes = 24;

// Stepping past an end goes round: 25 becomes 1, and 0 becomes 24.
double WrapFlutes(double /*before*/, double after) { return after > kMostFlutes ? 1 : after < 1 ? kMostFlutes : after; }

// Those of the cutting data, and then what tools from elsewhere are made of.
QStringList MaterialNames() {
  QStringList names;
  if (Doc().feedsDatabase) {
    for (const std::string &material : Doc().feedsDatabase->GetToolMaterials()) names << FromRecordText(material);
  }
  for (const ToolEntry &tool : Doc().tools) names << FromRecordText(Tool_Record(tool).material);
  // Duplicates go after the blanks, and the first of each name stays, so the materials of the
  // cutting data keep their places at the front. The combo box works with positions in this list.
  names.removeAll(QString());
  names.removeDuplicates();
  return names;
}

// As it is labelled: with its outer diameter, or with the angle between its sides.
bool MayBeTypedFromLabel(const ToolType &type, const ToolValues &values) {
  // A taper of 60 is doubted whatever the diameter, one of 30 only with a tip wider than the limit
  // for the part's unit, and one of 20 never.
  constexpr double kFlattest = 30, kUsualMost = 45;
  constexpr PerUnit<double> kWidestTip{0.06, 1.5};
  return type.Is(MillToolShape::TaperFlat) && values.taperAngle >= kFlattest &&
         (values.taperAngle > kUsualMost || values.diameter > kWidestTip[Doc().GetUnitMode()]);
}

// True means that the user wants to go back. The message shows the full angle, so a taper of 30 is
// named as 60 degrees, the way it is marked on a bit.
bool WantsToCorrect(const ToolValues &bit) {
  return appsup_Ask(
      {0,
       "These values give a bit of %1 degrees that is %2 wide at its tip.  For a pointed bit, type 0 as the Diameter.  "
       "The Taper Angle is half the angle that is marked on the bit.  Go back and change the values?",
       {ShownNumber(2 * bit.taperAngle), ShownNumber(bit.diameter)}});
}

// Without an operation every type fits. Otherwise mills go with milling, and the other types with
// the rest of the categories.
bool Fits(const ToolType &type, const MopRecord *operation) {
  return !operation || type.IsMill() == (mop_GetCategory(*operation) == MopCategory::Milling);
}

// What every tool has besides its shape.
struct SharedValues {
  // The defaults are those of a new tool. `material` is a position in the dialog's list of names,
  // not something that holds outside it.
  std::int32_t flutes = 2, toolNumber = 0, adjustRegister = 0, cutcomRegister = 0, material = 0;
  double zOffset = 0;
  Coolant coolant = Coolant::None;
  QString comments;
};

// Shows one tool type at a time. ShowType picks the form and lists the tools of that type, LoadRow
// fills the fields from the chosen row, and the Save buttons or OK write the fields back into the
// part's list. `shape`, `listed`, `row` and `selected` belong together, so change them through
// ShowType and LoadRow.
class CCreateSelectToolDlg : public CDialog<> {
 public:
  explicit CCreateSelectToolDlg(const MopRecord *forOperation)
      : CDialog(tr("Create/Select Tool"), SheetFrame::Get()), operation(forOperation) {
    SetHelpID(1363);
    // Each type gets its form up front. A list keeps its elements in place, and `shape` and the
    // embedded forms point to them.
    for (const ToolType &type : ToolTypes()) shapes.emplace_back(type, Doc().GetUnitMode(), [this] { OnNameEdited(); });
    ToolEntry *initial = operation ? operation->tool : Doc().currentTool;
    const ToolType *type = initial ? ToolTypeOf(*initial) : nullptr;
    const auto fits = [this](const ToolType &each) { return Fits(each, operation); };
    // Without a tool of known type the first type that fits is shown, so there has to be one for
    // each kind of operation.
    ShowType(type ? *type : *std::ranges::find_if(ToolTypes(), fits), initial);
  }

  // The tool that is to be current, after OK.
  ToolEntry *Chosen() const { return chosen; }

 private:
  Dialog Describe() override {
    std::vector<Form *> forms;
    for (CToolShapeDlg &each : shapes) forms.push_back(&each);
    const Group bar{{}, {{Placeholder(523)}}};
    const Group list{{},
                     {{Table(1147, {{tr("Tools In Library"), 167}}, names)
                           .Selecting(row, [this] { LoadRow(); })
                           .OnDoubleClick([this] { OnDoubleClick(); })},
                      {Button(kSaveNew, tr("Save as New Tool"), [this] { OnSaveNew(); })},
                      {Button(kSaveEdits, tr("Save Edits to Tool"), [this] { OnSaveEdits(); })},
                      {Button(kDelete, tr("Delete Tool"), [this] { OnDelete(); })}}};
    // All forms are embedded, and the function tells which one is in view, so a change of type
    // needs no rebuilding.
    const Group measures{{}, {{Embedded(*this, forms, [this] { return shape; })}}};
    // Both combo boxes store a position, so the coolant names must stay in the order of Coolant.
    // The length of the comment leaves one byte of the record's field free.
    const Group others{
        tr("Properties"),
        {{Label(tr("Material")), Combo(1089, Combo::Numbered(materials), shared.material)},
         {Label(tr("Number of Flutes")), Number(1092, shared.flutes).Spin(1018, 1, WrapFlutes)},
         {Label(tr("Tool Number")), Number(1093, shared.toolNumber).Spin(1094, 1, FloorAt(1))},
         {Label(tr("Adjust Register")), Number(1305, shared.adjustRegister).Spin(1307, 1, BelowZeroTo(0))},
         {Label(tr("Cutcom Register")), Number(1306, shared.cutcomRegister).Spin(1308, 1, BelowZeroTo(0))},
         {Label(tr("Zoffset")), Number(1249, shared.zOffset).Spin(1250, 0.1, BelowZeroTo(0))},
         {Label(tr("Coolant")),
          Combo(1019, Combo::Numbered({tr("None"), tr("Flood"), tr("Mist"), tr("Through")}), shared.coolant)},
         {Label(tr("Comments"))},
         {Text(1449, shared.comments).Lines(kToolCommentBytes - 1)}}};
    return {{{bar, list, Beside(measures), Beside(others)}}};
  }

  QWidget *FillPlaceholder(int) override {
    auto *bar = new QToolBar;
    typeButtons = new QButtonGroup(bar);
    for (const ToolType &type : ToolTypes()) {
      if (!Fits(type, operation)) continue;
      // The separator parts the mills from the drills. With an operation only one of these groups
      // is shown, and nothing needs parting.
      if (!operation && type.Is(DrillToolKind::Drill)) bar->addSeparator();
      auto *button = new QToolButton;
      button->setIcon(IconOf(ToolIcon(type)));
      button->setIconSize({Em(2), Em(2)});
      button->setToolTip(tr(type.label));
      button->setAccessibleName(button->toolTip());
      button->setCheckable(true);
      button->setAutoRaise(true);
      button->setProperty(kControlIdProperty, type.command);
      QObject::connect(button, &QToolButton::clicked, [this, &type] { ShowType(type); });
      // Filed under its command number, by which UpdateControls finds it again.
      typeButtons->addButton(button, type.command);
      bar->addWidget(button);
    }
    bar->addSeparator();
    bar->addWidget(typeName = new QLabel);
    typeName->setMinimumWidth(Em(9));
    return bar;
  }

  void UpdateControls() override {
    // There may be no button: a type that doesn't fit the operation gets none, yet the operation's
    // present tool can be of such a type.
    if (QAbstractButton *button = typeButtons->button(shape->type.command)) button->setChecked(true);
    typeName->setText(tr(shape->type.label));
    // A selected tool under its unchanged name would only be a duplicate, so the button waits for
    // a new name. With an empty list there is nothing to clash with in view.
    Enable(kSaveNew, listed.empty() || nameEdited);
    // OnSaveEdits and OnDelete use `selected` without testing it, and depend on this.
    Enable({kSaveEdits, kDelete}, selected);
  }

  // Showing.

  // With that tool selected, or else the first.
  void ShowType(const ToolType &type, const ToolEntry *tool = nullptr) {
    // Compared by address, so `type` must be the entry of ToolTypes() itself and not a copy.
    shape = &*std::ranges::find(shapes, &type, [](const CToolShapeDlg &each) { return &each.type; });
    listed = ToolList_OfType(Doc().tools, type);
    names.clear();
    for (const ToolEntry *each : listed) names.push_back({FromRecordText(Tool_Record(*each).name)});
    const auto found = std::ranges::find(listed, tool);
    // A null tool, or one of another type, isn't found and gives row 0. In an empty list LoadRow
    // then finds no tool there.
    row = found == listed.end() ? 0 : static_cast<int>(found - listed.begin());
    LoadRow();
  }

  // Its measures decide under which type it is listed.
  void ShowTool(const ToolEntry &tool) { ShowType(*ToolTypeOf(tool), &tool); }

  // Overwrites whatever was typed with the tool in the chosen row, and so counts the name as
  // unedited again.
  void LoadRow() {
    selected = row >= 0 && row < std::ssize(listed) ? listed[row] : nullptr;
    nameEdited = false;
    if (selected) {
      const CuttingTool &tool = Tool_Record(*selected);
      shape->LoadTool(*selected);
      // The record ends its lines with CR and LF, the text field with LF alone. StoreShared puts
      // the CR back.
      shared = {tool.flutes,         tool.toolNumber,
                tool.adjustRegister, tool.cutcomRegister,
                MaterialOf(tool),    tool.zOffset,
                tool.coolant,        FromRecordText(tool.comment).remove(QChar::CarriageReturn)};
    } else {
      // With no tool to show, the shape form keeps its measures. The rest returns to the defaults,
      // with a number one above the highest in use.
      shared = {.toolNumber = ToolList_MaxToolNumber(Doc().tools) + 1};
    }
    UpdateData(false);
  }

  int MaterialOf(const CuttingTool &tool) const {
    // A material that isn't in the list gives -1, which becomes 0, the first entry. A tool without
    // a material ends there too, as blank names were left out.
    return std::max<int>(materials.indexOf(FromRecordText(tool.material)), 0);
  }

  // Refreshes the buttons at once, so that "Save as New Tool" opens up while the name is being
  // typed.
  void OnNameEdited() {
    nameEdited = true;
    UpdateControls();
  }

  void OnDoubleClick() {
    // Drops unsaved changes, so a double click takes the tool as it is listed. The flag must be
    // set before Accept, as Confirms reads it.
    LoadRow();
    doubleClicked = true;
    Accept();
  }

  // Changing the list.

  bool Confirms() override {
    // A null choice refuses the OK, and the user can correct the fields.
    chosen = doubleClicked ? selected : Keep();
    return chosen;
  }

  // What was typed. A name that no tool bears makes a new one. Null when it is refused.
  ToolEntry *Keep() {
    const std::string name = shape->Values().name;
    // The selected tool goes before a search by name, which could find another of the same name.
    const bool meansSelected = selected && Tool_Record(*selected).name == name;
    ToolEntry *meant = meansSelected ? selected : ToolList_FindByName(Doc().tools, shape->type, name);
    if (!meant) return SaveAsNew();
    const SharedValues typed = shared;
    // The number in view is that of the selected tool. Typing the name of another one must not
    // give it that number, so it keeps its own.
    if (!meansSelected) shared.toolNumber = Tool_Record(*meant).toolNumber;
    // A tool that shows no difference is chosen without being saved, which spares the message and
    // the reset of the simulation.
    if (!ToolDiffersFromShown(*meant) || SaveEdits(*meant)) return meant;
    // Brings back the typed number that was replaced above, so that the user finds the fields as
    // they were.
    shared = typed;
    return nullptr;
  }

  void StoreShared(CuttingTool &tool) const {
    tool.unitIndex = static_cast<int>(Doc().GetUnitMode());
    tool.flutes = shared.flutes;
    tool.materialIndex = shared.material;
    // Stored by name as well as by position, since the position depends on the list of this
    // dialog. MaterialOf goes by the name. The cut leaves a byte of the field free.
    tool.material = ToRecordText(materials.value(shared.material)).substr(0, kToolMaterialBytes - 1);
    tool.toolNumber = shared.toolNumber;
    tool.zOffset = shared.zOffset;
    tool.adjustRegister = shared.adjustRegister;
    tool.cutcomRegister = shared.cutcomRegister;
    tool.coolant = shared.coolant;
    // Cut after the line ends are converted, because the added CRs take room in the field as well.
    tool.comment = ToRecordText(QString(shared.comments).replace("\n", "\r\n")).substr(0, kToolCommentBytes - 1);
  }

  bool ToolDiffersFromShown(const ToolEntry &entry) const {
    const auto numbers = [](const auto &of) {
      return std::tuple(of.flutes, of.toolNumber, of.adjustRegister, of.cutcomRegister, of.zOffset);
    };
    return numbers(Tool_Record(entry)) != numbers(shared) ||
           ToolValuesDiffer(shape->type, ToolValuesOf(entry), shape->Values());
  }

  void Refuse() const {
    appsup_ShowMessage({0, "Invalid tool definition!\n%1", {WhyNoTool(shape->type, shape->Values())}});
  }

  // A tool of an old part may keep its number.
  bool ConfirmsNumber(int before = 0) const {
    // A tool numbered -3 may be saved with -3 but not changed to -2. For a new tool `before` is 0,
    // which allows no negative number.
    const bool isValid = shared.toolNumber >= 0 || shared.toolNumber == before;
    if (!isValid) appsup_ShowMessage({0, "Tool Number must not be less than 0."});
    return isValid;
  }

  // Null when it is refused.
  ToolEntry *AddTool() {
    // The part's list is touched only after all tests have passed. On an early return the
    // unfinished tool is destroyed with its owner.
    if (!ConfirmsNumber()) return nullptr;
    const Trace *profile = shape->ReadProfile();
    const ToolValues values = shape->Values();
    Owned<ToolEntry> tool;
    if (values.name.empty()) {
      appsup_ShowMessage({0, "The tool needs a name."});
      return nullptr;
    }
    if (CreateTool(shape->type, values, profile, tool) != Status::Ok) {
      Refuse();
      return nullptr;
    }
    const auto isTaken = [&](const ToolType &type) { return ToolList_FindByName(Doc().tools, type, values.name); };
    // The measures can place the tool under another type than the one in view, so the name must be
    // free in both.
    if (isTaken(shape->type) || isTaken(*ToolTypeOf(*tool))) {
      appsup_ShowMessage({0, "Duplicate tool name found!"});
      return nullptr;
    }
    // Asked last, so the user isn't bothered about a tool that would be refused anyway.
    if (MayBeTypedFromLabel(shape->type, values) && WantsToCorrect(values)) return nullptr;
    StoreShared(Tool_Record(*tool));
    // The list owns the tool from here on, and `added` only points to it.
    ToolEntry *added = bslist_Append(std::move(tool), Doc().tools);
    Doc().UpdateAllViews(HintToolListChanged);
    return added;
  }

  bool SaveEdits(ToolEntry &tool) {
    if (!ConfirmsNumber(Tool_Record(tool).toolNumber)) return false;
    const Trace *profile = shape->ReadProfile();
    // Works on the existing entry, so operations that use this tool keep pointing to it.
    if (RebuildTool(shape->type, shape->Values(), profile, tool) != Status::Ok) {
      Refuse();
      return false;
    }
    StoreShared(Tool_Record(tool));
    // What was simulated so far was cut with the old shape.
    Doc().simulation.ResetSimulation();
    Doc().UpdateAllViews(HintToolsEdited);
    appsup_ShowMessage({0, "Editing existing tool!"}, MessageIcon::Information);
    return true;
  }

  // Made from another tool, it would share that one's place in the machine, and its offsets.
  ToolEntry *SaveAsNew() {
    const SharedValues typed = shared;
    if (selected) {
      const CuttingTool &model = Tool_Record(*selected);
      // The number comes first, since TakeOwnRegister copies it. From tool 3 with registers 3 and
      // 0, where 7 is the highest number, the new tool gets number 8 and registers 8 and 0. A
      // number that the user changed is kept.
      if (shared.toolNumber == model.toolNumber) shared.toolNumber = ToolList_MaxToolNumber(Doc().tools) + 1;
      TakeOwnRegister(model.adjustRegister, shared.adjustRegister);
      TakeOwnRegister(model.cutcomRegister, shared.cutcomRegister);
    }
    ToolEntry *added = AddTool();
    // When refused, the fields show again what was typed and not the numbers worked out here.
    if (!added) shared = typed;
    return added;
  }

  // A register that was typed stays, and so does none.
  void TakeOwnRegister(int ofModel, std::int32_t &number) const {
    if (number == ofModel && number != 0) number = shared.toolNumber;
  }

  void OnSaveNew() {
    // Reads the controls first. If that fails nothing is saved.
    const ToolEntry *added = UpdateData(true) ? SaveAsNew() : nullptr;
    if (added) ShowTool(*added);
  }

  void OnSaveEdits() {
    if (UpdateData(true) && SaveEdits(*selected)) ShowTool(*selected);
  }

  void OnDelete() {
    if (Doc().IsToolUsed(selected)) {
      appsup_ShowMessage({0, "Object(s) are used in Machining Operation(s)! Cannot proceed further."});
      return;
    }
    // Cleared before the removal, so the document isn't left pointing to a deleted tool.
    if (Doc().currentTool == selected) Doc().currentTool = nullptr;
    const Owned<ToolEntry> removed = bslist_Remove(selected, Doc().tools);  // the views let go of it first
    Doc().UpdateAllViews(HintToolListChanged);
    // `listed` and `row` still describe the state before the removal, so the entry above the
    // deleted one is selected. After deleting the first row, the new first one is.
    ShowType(shape->type, row > 0 ? listed[row - 1] : nullptr);
  }

  const MopRecord *operation;
  // Fixed while the dialog is open. `shared.material` is a position in it, and would mean another
  // material if the list changed.
  const QStringList materials = MaterialNames();
  std::list<CToolShapeDlg> shapes;
  CToolShapeDlg *shape = nullptr;   // the one in view
  // Pointers into the part's list, which owns the tools. They are gathered anew by ShowType after
  // the list has changed.
  std::vector<ToolEntry *> listed;  // the tools of its type
  TableRows names;
  int row = 0;
  ToolEntry *selected = nullptr, *chosen = nullptr;
  SharedValues shared;
  bool nameEdited = false, doubleClicked = false;
  QButtonGroup *typeButtons = nullptr;
  QLabel *typeName = nullptr;
};

const Command kCreateSelectTool{{.id = 32810,
                                 .name = "Create/Select Tool",
                                 .prompt = "Define tools, and choose the one for the next operation",
                                 .run = [] { EditTools(); }}};

}  // namespace

void EditTools(const MopRecord *operation) {
  CCreateSelectToolDlg dialog(operation);
  // Tools that were added, edited or deleted stay so after Cancel. Only the choice of the current
  // tool is dropped.
  if (dialog.DoModal() != kIdOk) return;
  Doc().currentTool = dialog.Chosen();
  Doc().UpdateAllViews(HintToolListChanged);
}
