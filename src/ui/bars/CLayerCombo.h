// CLayerCombo: the list of the layers on the main bar. A choice makes that layer the current one.
#pragma once

#include <QComboBox>

class PartModel;

class CLayerCombo : public QComboBox {
 public:
  explicit CLayerCombo(PartModel &model);

  // Touches only what has changed, so the frame calls it whenever the program is idle, and nobody else has to.
  void Refill();

 private:
  PartModel &part;
};
