#include "dialogs/sheets.h"

#include "dialogs/pictures/catalog.h"
#include "dialogs/roughing/CHRoughEngRetAdv.h"
#include "dialogs/roughing/HorizontalRoughingSheet.h"

namespace {

int HorizontalRoughing(Blocks &blocks, const BoundingBox &part) {
  HorizontalRoughingSheet sheet(tr("Horizontal Roughing"), HorizontalRoughingSheet::kRoughingHelp, part, true);
  return sheet.Edit(blocks.cut, blocks.entry);
}

// The page with pages of its own, behind another as in the sheets that use it.
int EntryExit(Blocks &blocks, const BoundingBox &) {
  CHRoughAdvParamsDlg advanced;
  CHRoughEngRetAdv host;
  CHRoughEngageAdv entry;
  CHRoughRetractAdv exit;
  host.AddChildPage(CHRoughEngRetAdv::kPlaceholder, entry);
  host.AddChildPage(CHRoughEngRetAdv::kPlaceholder, exit);
  CCutPropertySheet sheet(tr("Entry/Exit"));
  sheet.generateMode = true;
  sheet.AddPage(advanced);
  sheet.AddPage(host);
  return sheet.EditBlocks({&advanced, &host, &entry, &exit}, blocks.cut, blocks.entry);
}

class Gallery : public OperationPage {
 public:
  static constexpr std::size_t kColumns = 4, kSize = 16;

  Gallery(std::vector<int> all, std::size_t first)
      : OperationPage(QString("From %1").arg(all[first])),
        numbers(all.begin() + first, all.begin() + std::min(first + kSize, all.size())) {}

 private:
  Dialog Describe() override {
    Dialog dialog{std::vector<Column>(kColumns)};
    for (std::size_t i = 0; i < numbers.size(); ++i) {
      dialog.columns[i % kColumns].push_back({QString::number(numbers[i]), {{Picture(numbers[i], numbers[i])}}});
    }
    return dialog;
  }

  std::vector<int> numbers;
};

int Pictures(Blocks &, const BoundingBox &) {
  CPropertySheet sheet("Pictures");
  const std::vector<int> numbers = MachiningPictureNumbers();
  for (std::size_t first = 0; first < numbers.size(); first += Gallery::kSize) sheet.MakePage<Gallery>(numbers, first);
  return sheet.DoModal();
}

}  // namespace

const std::map<std::string, SheetRunner> &KnownSheets() {
  static const std::map<std::string, SheetRunner> sheets{
      {"HorizontalRoughing", HorizontalRoughing}, {"EntryExit", EntryExit}, {"Pictures", Pictures}};
  return sheets;
}
