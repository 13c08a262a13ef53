/*
 * Shows the part's layers, with an item's index being the layer's index. Refill brings names,
 * colours and the current layer over from the part, and a choice goes back to it.
 */
#include "ui/bars/CLayerCombo.h"

#include "CmdTargets/part/PartModel.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"
#include "classlib/look/icons.h"
#include "classlib/recordtext.h"

CLayerCombo::CLayerCombo(PartModel &model) : part(model) {
  setProperty(kControlIdProperty, 33177);
  setToolTip(tr("Current Layer"));
  setFocusPolicy(Qt::NoFocus);
  setFixedWidth(Em(8.5));
  // Unlike currentIndexChanged, activated comes only from the user, so Refill does not mark the
  // part as modified.
  connect(this, &QComboBox::activated, this, [this](int index) {
    part.layerMan.SetCurrentLayer(index);
    part.SetModified();
  });
}

void CLayerCombo::Refill() {
  const CLayerMan &layers = part.layerMan;
  while (count() > layers.GetCount()) removeItem(count() - 1);
  while (count() < layers.GetCount()) addItem({});
  for (int index = 0; index < count(); ++index) {
    const LayerRecord &layer = *layers.GetLayerRecordAt(index);
    const QColor color(layer.color.red, layer.color.green, layer.color.blue);
    if (const QString name = FromRecordText(layer.name); itemText(index) != name) setItemText(index, name);
    // The item's data remembers the colour of its icon, which is redrawn only when that changes.
    if (itemData(index) == color) continue;
    setItemData(index, color);
    setItemIcon(index, SwatchIcon(color));
  }
  setCurrentIndex(layers.GetCurrentLayerIndex());
}
