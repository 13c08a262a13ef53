// "Selection Masks": the layers, types and colours that can be picked. A click on a row holds at once.
#include "classlib/controls/CheckList.h"
#include "classlib/recordtext.h"
#include "command/base/Interaction.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/CPickPropertySheet.h"

namespace {

// Base of the three mask pages. A derived constructor fills `rows` from the current masks, and its
// Store writes them back. Rows are matched to their masks by position, so the order in which they
// were added must not change.
class MaskPage : public CPropertyPage {
 protected:
  using CPropertyPage::CPropertyPage;
  static constexpr ControlId kSelectAll{1631}, kClearAll{1632};

  virtual void Store() = 0;

  Group DescribeList() {
    return {{},
            {{CheckList(1552, rows, [this] { Store(); })},
             {Button(kSelectAll, tr("Select All"), [this] { CheckAll(true); }),
              Button(kClearAll, tr("Clear All"), [this] { CheckAll(false); })}}};
  }
  Dialog Describe() override { return {{{DescribeList()}}}; }

  // Changing the rows from code has to be followed by Store, as a click on a row is; otherwise the
  // buttons would alter the list but not the masks.
  void CheckAll(bool checked) {
    for (CheckRow &row : rows) row.checked = checked;
    Store();
  }

  CSelectionMan &selection = Interaction::Get().selectionMan;
  std::vector<CheckRow> rows;
};

class CSelMaskLayersDlg : public MaskPage {
 public:
  CSelMaskLayersDlg() : MaskPage(tr("Selectable Layers")) {
    for (const Owned<CLayer> &layer : layers)
      rows.push_back({FromRecordText(layer->record->name), layer->record->selectable});
  }

 private:
  void Store() override {
    // Row i belongs to layer i, which holds as long as no layer is added, removed or moved while
    // the sheet is open.
    for (std::size_t i = 0; i < rows.size(); ++i) layers[i]->record->selectable = rows[i].checked;
  }

  const LayerList &layers = Doc().layerMan.GetLayers();
};

class CSelMaskTypesDlg : public MaskPage {
 public:
  CSelMaskTypesDlg() : MaskPage(tr("Selectable Types")) {
    for (const SelectableType &type : CSelectionMan::kTypes) {
      // rows.size() is read before the new row is added, so it is that row's own index: 0 for the
      // first type, 1 for the second.
      rows.push_back({QString::fromStdString(appsup_Text(type.name)), selection.typeFlags[rows.size()]});
    }
  }

 private:
  void Store() override { std::ranges::transform(rows, selection.typeFlags.begin(), &CheckRow::checked); }
};

class CSelMaskColorsDlg : public MaskPage {
 public:
  CSelMaskColorsDlg() : MaskPage(tr("Selectable Colors")) {
    for (int i = 0; i < PickFilter::kColors; ++i) {
      // Without a filter there is nothing to test, so anyColor must be checked first. All rows
      // then start checked.
      rows.push_back(
          {QString("Color%1").arg(i), anyColor || selection.colorFilter->test(i), bs_ColorToRgb(bs_PaletteColor(i))});
    }
  }

 private:
  Dialog Describe() override {
    const Group modes{
        {},
        {{Option(1048, tr("Select by all colors in model"), anyColor, true).Then([this] { CheckAll(true); })},
         {Option(1049, tr("Select from list of 48 Basic colors"), anyColor, false)}}};
    return {{{modes, DescribeList()}}};
  }

  void UpdateControls() override { Enable({rows, kSelectAll, kClearAll}, !anyColor); }
  // Changing to the list stores nothing by itself. OK does so, for a user who leaves the rows as
  // they are.
  void OnOK() override { Store(); }

  // No filter at all means any colour, which differs from a filter with each listed colour set. In
  // list mode a new filter replaces the old one, and each row sets its own bit.
  void Store() override {
    if (anyColor) return selection.colorFilter.reset();
    selection.colorFilter.emplace();
    for (std::size_t i = 0; i < rows.size(); ++i) selection.colorFilter->set(i, rows[i].checked);
  }

  std::int32_t anyColor = !selection.colorFilter;
};

void OnSelectionMasks() {
  auto *sheet = new CPickPropertySheet(tr("Selection Masks"));
  sheet->RemoveApplyButton();
  sheet->SetHelpID(1315);
  sheet->MakePage<CSelMaskLayersDlg>();
  sheet->MakePage<CSelMaskTypesDlg>();
  sheet->MakePage<CSelMaskColorsDlg>();
  sheet->Create();
}

const Command kSelectionMasks{
    {.id = 33162, .name = "Selection Masks", .prompt = "Selection Masks", .run = OnSelectionMasks}};

}  // namespace
