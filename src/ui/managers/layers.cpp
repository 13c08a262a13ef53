// The Layer Manager, and deleting layers so that it can be undone.
#include "classlib/recordtext.h"
#include "command/base/steps/InteractiveCommand.h"
#include "cppfiles/frame/handlers.h"
#include "objects/UniqueName.h"
#include "ui/managers/ManagerDlg.h"

namespace {

// With their objects. A layer stays when it is the first, or the user keeps a curve of it that an operation uses.
class DeleteLayerCmd : public InteractiveCommand {
 public:
  DeleteLayerCmd(int firstIndex, int lastIndex) : first(firstIndex), last(lastIndex) {}
  ~DeleteLayerCmd() override {
    // The layers in `removed` are destroyed only after this body, so they still exist during the
    // call.
    if (!removed.empty()) part.database.EnsureLayers();
  }

  bool UndoChanges() override {
    // Backwards through the removals: if layers 4, 3 and 2 were taken out in that order, 2, 3 and
    // 4 go back, and the stored index fits at each step. The base class restores the objects
    // afterwards, when their layers are there again.
    for (; !removed.empty(); removed.pop_back()) {
      part.layerMan.InsertLayerAt(std::move(removed.back().second), removed.back().first);
    }
    part.SetModified();
    return InteractiveCommand::UndoChanges();
  }

  bool RedoChanges() override {
    // Objects go first, since RemoveEmptied passes over a layer that still has some.
    if (!InteractiveCommand::RedoChanges()) return false;
    RemoveEmptied();
    return true;
  }

 private:
  void Begin() override {
    // From the last to the first, both included. Objects are confirmed and committed layer by
    // layer, and only afterwards are the layers themselves taken out, so the indexes hold during
    // the loop.
    for (int index = last; index >= first; --index) {
      const CLayer *layer = part.layerMan.GetLayerAt(index);
      if (!layer) continue;
      layers.push_back(layer);
      removedObjects = ConfirmRemoval(part.database.GetObjectsOnLayer(*layer));
      CommitChanges();
    }
    RemoveEmptied();
    Finish();
  }
  // Deleting an empty layer removes no object, but it has to count as a change too.
  bool HasChanges() const override { return InteractiveCommand::HasChanges() || !removed.empty(); }

  void RemoveEmptied() {
    for (const CLayer *layer : layers) {
      const int index = part.layerMan.IndexOfLayer(layer);
      // Index 0 is the first layer, which stays even when emptied; a negative index is passed over
      // as well. The index is looked up anew, for earlier removals may have moved the layer.
      if (index <= 0 || !part.database.GetObjectsOnLayer(*layer).empty()) continue;
      removed.emplace_back(index, part.layerMan.RemoveLayerAt(index));
      part.SetModified();
    }
  }

  int first, last;
  std::vector<const CLayer *> layers;  // the last first; only compared until they are found in the manager
  std::vector<std::pair<int, Owned<CLayer>>> removed;
};

class CLayerManagerDlg : public ManagerDlg {
 public:
  CLayerManagerDlg()
      : ManagerDlg(tr("Layer Manager"), 1314, 1444,
                   {NumberedText(62556, "Layer Name"), NumberedText(62557, "Active"), NumberedText(62558, "Visible"),
                    NumberedText(62559, "Objects"), NumberedText(62560, "Color")},
                   tr("Close")) {
    AddButton(33178, tr("New Layer"), [this] { OnNew(); });
    buttons.addSeparator();
    AddButton(33179, tr("Delete Layer"), [this] { OnDelete(); });
  }

 private:
  // In the order of the titles in the constructor and of the cells in GetRow.
  enum Column { kName, kActive, kVisible, kObjects, kColor };

  int GetCount() const override { return layers.GetCount(); }

  std::vector<QTableWidgetItem *> GetRow(int entry) const override {
    const LayerRecord &layer = *layers.GetLayerRecordAt(entry);
    const std::size_t objects = Doc().database.GetObjectsOnLayer(*layers.GetLayerAt(entry)).size();
    return {NameCell(layer.name), CheckCell(layer.current), CheckCell(layer.visible),
            TextCell(QString::number(objects)), ColorCell(layer.color)};
  }

  void OnCell(int entry, int column) override {
    LayerRecord &layer = *layers.GetLayerRecordAt(entry);
    if (column == kName || column == kObjects) return;
    // A cancelled choice leaves before the document is marked as modified.
    if (column == kColor && !ChooseColor(layer.color, NumberedText(62123, "Set Part Color"))) return;
    if (column == kActive) layers.SetCurrentLayer(entry);
    if (column == kVisible) ToggleVisible(entry);
    Doc().SetModified();
    Doc().UpdateAllViews(HintRepaint);
  }

  // What can't be seen is not selected: the next command would change it.
  void ToggleVisible(int entry) {
    LayerRecord &layer = *layers.GetLayerRecordAt(entry);
    layer.visible = !layer.visible;
    if (!layer.visible)
      Interaction::Get().selectionMan.Deselect(Doc().database.GetObjectsOnLayer(*layers.GetLayerAt(entry)));
  }

  void OnRenamed(int entry, const std::string &name) override {
    // A blank name is refused by doing nothing: the Refill that the base class queues brings the
    // old one back.
    if (names_Match(name, "")) return;
    layers.RenameLayer(entry, name);
    Doc().SetModified();
  }

  void OnNew() {
    layers.AddLayer({.name = ToRecordText(tr("New Layer")), .color = Doc().settings.layerColor});
    // Relies on AddLayer appending: with three layers before, the new one is at index 3.
    layers.SetCurrentLayer(layers.GetCount() - 1);
    Doc().SetModified();
  }

  void OnDelete() {
    const QList<QTableWidgetSelectionRange> ranges = grid.selectedRanges();
    if (ranges.isEmpty()) return;
    // `ranges` is a copy and keeps the rows: with 2 to 4 selected, the command gets 2 and 4. The
    // selection would otherwise stay on rows that may show other layers afterwards.
    grid.clearSelection();
    Start<DeleteLayerCmd>(std::ranges::min(ranges, {}, &QTableWidgetSelectionRange::topRow).topRow(),
                          std::ranges::max(ranges, {}, &QTableWidgetSelectionRange::bottomRow).bottomRow());
  }

  CLayerMan &layers = Doc().layerMan;
};

const Command kLayerManager{
    {.id = 33161, .name = "Layer Manager", .prompt = "Add, hide, color and delete layers", .run = [] {
       RunManager(CLayerManagerDlg());
     }}};

}  // namespace
