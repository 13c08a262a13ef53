// Picture: the control that explains a group. It shows one drawing at a time, chosen by number.
//
// Drawings are code (Form::FindPicture), so they are crisp at every size; each is painted once for a size and kept. The
// language file may replace one by an image.
#pragma once

#include <QSizeF>
#include <QWidget>

#include "classlib/Control.h"

// The units in which every drawing is made; y runs down.
inline constexpr QSizeF kPictureCanvas{240, 120};
inline constexpr int kNoPicture = 0;

class Picture : public Control {
 public:
  // The page's UpdateControls may choose another number.
  explicit Picture(int controlId, int firstNumber = kNoPicture) : id(controlId), number(firstNumber) {}
  QWidget *Create(ControlSite &site) override;

 private:
  int id, number;
};

class PictureView : public QWidget {
 public:
  explicit PictureView(const ControlSite &pictureSource);

  int number() const { return shown; }
  void SetNumber(int pictureNumber);

  QSize sizeHint() const override;

 private:
  void paintEvent(QPaintEvent *) override;
  QPixmap Pixmap(QSize pixels) const;

  const ControlSite &source;
  int shown = kNoPicture;
};

// The drawing on a clear ground of so many pixels.
QPixmap RenderDrawing(const Drawing &drawing, QSize pixels);
