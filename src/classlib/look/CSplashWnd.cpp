/*
 * Shows a centred window with a drawing and the application's name, one at a time, and lets a
 * timer delete it.
 */
#include "classlib/look/CSplashWnd.h"

#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QTimer>

#include "classlib/Application.h"
#include "classlib/controls/Picture.h"
#include "classlib/look/Look.h"

void CSplashWnd::ShowSplashScreen(QWidget &parent, Drawing emblem, int milliseconds) {
  // QPointer turns null when the window is deleted, by the timer or with its parent, so a later
  // call can show another.
  static QPointer<CSplashWnd> shown;
  if (shown || !Application::Get().splashAllowed) return;
  shown = new CSplashWnd(parent, std::move(emblem));
  QTimer::singleShot(milliseconds > 0 ? milliseconds : kUsualMilliseconds, shown, &QObject::deleteLater);
  shown->show();
}

CSplashWnd::CSplashWnd(QWidget &parent, Drawing emblem)
    : QWidget(&parent, Qt::SplashScreen | Qt::WindowStaysOnTopHint), drawing(std::move(emblem)) {
  resize(Em(30), Em(20));
  move(screen()->availableGeometry().center() - rect().center());
}

void CSplashWnd::paintEvent(QPaintEvent *) {
  const QRect picture(Em(2), Em(1.5), Em(26), Em(13));
  QPainter painter(this);
  painter.fillRect(rect(), Qt::white);
  // The size asked for is in device pixels: at a ratio of 2, twice the width and height of
  // `picture`.
  painter.drawPixmap(picture, RenderDrawing(drawing, picture.size() * devicePixelRatio()));
  const QRect band(0, Em(16), width(), height() - Em(16));
  QFont large = font();
  large.setPixelSize(Em(1.7));
  painter.fillRect(band, kAccentColor);
  painter.setFont(large);
  painter.setPen(Qt::white);
  painter.drawText(band, Qt::AlignCenter, QApplication::applicationName());
  painter.setPen(kAccentColor);
  // Last, as the fills above would cover it.
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
