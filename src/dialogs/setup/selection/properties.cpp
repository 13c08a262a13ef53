// "Object Properties": name, layer and colour of the selected objects. What the user leaves alone stays as it is in
// each.
#include "classlib/controls/ColorButton.h"
#include "classlib/controls/Text.h"
#include "classlib/forms/CDialog.h"
#include "classlib/recordtext.h"
#include "cppfiles/frame/handlers.h"

namespace {

// Edits the curves and surfaces that are selected when the dialog opens. An empty name, the layer
// kEachItsOwn and an unset colorChanged each stand for "leave alone".
class CObjectPropertiesDlg : public CDialog<> {
 public:
  CObjectPropertiesDlg() : CDialog(tr("Object Properties")) {
    SetHelpID(494);
    // Needs at least one selected curve or surface, as front() of an empty list is undefined. With
    // both kinds selected, the first surface supplies the colour that is shown.
    const MGraphic &first = *(surfaces.empty() ? curves : surfaces).front();
    color = first.GetDisplayColor();
    useLayerColor = first.useLayerColor;
    // With several objects the name stays empty and the layer kEachItsOwn, so OK doesn't give them
    // all the values of the first.
    if (curves.size() + surfaces.size() > 1) return;
    name = FromRecordText(first.name);
    layer = Doc().layerMan.IndexOfLayer(first.layer);
  }

 private:
  static constexpr int kEachItsOwn = -1;

  Dialog Describe() override {
    std::vector<Combo::Item> layers;
    // The blank entry is offered just when no single layer is shown, so that the list has an item
    // for that state.
    if (layer == kEachItsOwn) layers.emplace_back(QString(), kEachItsOwn);
    for (int i = 0; const Owned<CLayer> &each : Doc().layerMan.GetLayers())
      layers.emplace_back(FromRecordText(each->record->name), i++);
    // The colour shown may be that of the first object alone, so it is written only after the user
    // has touched the button or the check box.
    const Action recolor = [this] { colorChanged = true; };
    const Group object{tr("Object"),
                       {{Label(tr("Name")), Text(1632, name).Wide()},
                        {Label(tr("Layer")), Combo(1147, layers, layer)},
                        {Label(tr("Color")), ColorButton(1000, color).Then(recolor)},
                        {Check(1635, tr("Use Layer Color"), useLayerColor).Then(recolor)}}};
    return {{{object}}};
  }

  void UpdateControls() override { Enable(color, !useLayerColor); }

  void OnOK() override {
    if (!IsModified()) return;
    // Change tells whether there were objects of that kind, so the views get no hint for a kind
    // that isn't selected.
    if (Change(curves)) Doc().UpdateAllViews(HintCurvesChanged, nullptr);
    if (Change(surfaces)) Doc().UpdateAllViews(HintSurfacesChanged, nullptr);
  }

  bool Change(const ObjectList &objects) const {
    for (MGraphic *object : objects) {
      // When the layer's colour is chosen, the object's own colour is left stored and only the
      // flag changes.
      if (colorChanged && !useLayerColor) object->color = color;
      if (colorChanged) object->useLayerColor = useLayerColor;
      if (!name.isEmpty()) object->name = ToRecordText(name);
      // Keeping the layers of a mixed selection relies on GetLayerAt giving null for kEachItsOwn.
      if (CLayer *chosen = Doc().layerMan.GetLayerAt(layer)) object->layer = chosen;
    }
    return !objects.empty();
  }

  // Declared first and filled before the constructor's body, which reads both lists.
  const ObjectList curves = Doc().database.GetObjects(kSelectedCurves),
                   surfaces = Doc().database.GetObjects(kSelectedSurfaces);
  QString name;
  std::int32_t layer = kEachItsOwn;
  RgbColor color;
  std::int32_t useLayerColor = false;
  bool colorChanged = false;
};

const Command kObjectProperties{{.id = 33209,
                                 .name = "Properties",
                                 .prompt = "Name, layer and color of the selected objects",
                                 .enabled = [] { return Doc().database.HasSelection(); },
                                 .run = [] { CObjectPropertiesDlg().DoModal(); }}};

}  // namespace
