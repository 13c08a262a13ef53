#include "classlib/controls/ColorButton.h"

#include <QColorDialog>
#include <QPainter>
#include <QPushButton>

#include "classlib/look/Look.h"

class CColorButton : public QPushButton {
 public:
  CColorButton() {
    setAutoDefault(false);
    setFixedSize(Em(3.5), Em(kFieldHeight));
  }

  void SetColor(RgbColor rgb) {
    color = QColor(rgb.red, rgb.green, rgb.blue);
    setAccessibleDescription(color.name());
    update();
  }

 private:
  void paintEvent(QPaintEvent *event) override {
    QPushButton::paintEvent(event);
    QPainter painter(this);
    const int rim = Em(0.2);
    DrawPanel(painter, rect().adjusted(rim, rim, -rim, -rim), isEnabled() ? color : kWindowColor, kOutlineColor);
  }

  QColor color;
};

std::optional<RgbColor> AskColor(RgbColor initial, const QString &caption, QWidget *parent) {
  QColorDialog dialog(QColor(initial.red, initial.green, initial.blue), parent);
  if (!caption.isEmpty()) dialog.setWindowTitle(caption);
  if (dialog.exec() != QDialog::Accepted) return std::nullopt;
  const QColor chosen = dialog.currentColor();
  return bs_SetRgb(chosen.red(), chosen.green(), chosen.blue());
}

ColorButton &ColorButton::Caption(QString ofDialog) {
  caption = std::move(ofDialog);
  return *this;
}

ColorButton &ColorButton::Then(Action action) {
  followUp = std::move(action);
  return *this;
}

QWidget *ColorButton::Create(ControlSite &site) {
  button = new CColorButton;
  site.Register(id, *button, &member);
  QObject::connect(button, &QAbstractButton::clicked, [this, &site] {
    const std::optional<RgbColor> chosen = AskColor(member, caption, button->window());
    if (chosen) site.Clicked([&] { member = *chosen; }, followUp);
  });
  return button;
}

void ColorButton::ShowChoice() { button->SetColor(member); }
QWidget *ColorButton::Input() const { return button; }
