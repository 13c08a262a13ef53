// The style behind Look.h. It draws buttons, fields, check marks, tabs, sliders, scroll bars, tool bars, progress bars
// and the signs of messages; Qt's Fusion style does the rest. Mnemonics are underlined while Alt is held.
#pragma once

#include <QProxyStyle>

class FlatStyle : public QProxyStyle {
 public:
  FlatStyle() : QProxyStyle("Fusion") {}

  using QProxyStyle::polish;
  void polish(QApplication *application) override;

  void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                     const QWidget *widget) const override;
  void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                   const QWidget *widget) const override;
  void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter,
                          const QWidget *widget) const override;
  QRect subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part,
                       const QWidget *widget) const override;
  QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &contents,
                         const QWidget *widget) const override;
  int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override;
  int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                QStyleHintReturn *result) const override;
  QIcon standardIcon(StandardPixmap icon, const QStyleOption *option, const QWidget *widget) const override;

 private:
  bool eventFilter(QObject *watched, QEvent *event) override;
  void SetAltHeld(bool held);

  bool altHeld = false;
};
