// Picture: the control that explains a group. It shows one drawing at a time, chosen by number.
//
// Drawings are code (Form::FindPicture), so they are crisp at every size; each is painted once for a size and kept. The
// language file may replace one by an image.
#pragma once

#include <QSizeF>
#include <QWidget>

#include "classlib/controls/Control.h"

// The units in which every drawing is made; y runs down.
inline constexpr QSizeF kPictureCanvas{240, 120};
inline constexpr int kNoPicture = 0;

class PictureView;

class Picture : public Control {
 public:
  using Rule = std::function<int()>;

  Picture(int controlId, int number) : Picture(controlId, Rule([number] { return number; })) {}
  // The rule gives the number by the page's members, whenever they are shown.
  Picture(int controlId, Rule numberRule) : id(controlId), rule(std::move(numberRule)) {}
  // Half as wide again, as a row of its own: for a page that has little else.
  Picture &Large();

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;

 private:
  int id;
  Rule rule;
  bool large = false;
  PictureView *view = nullptr;
};

class PictureView : public QWidget {
 public:
  PictureView(const ControlSite &pictureSource, int pixelsWide);

  int number() const { return shown; }
  void SetNumber(int pictureNumber);

  QSize sizeHint() const override;

 private:
  void paintEvent(QPaintEvent *) override;
  QPixmap Pixmap(QSize pixels) const;

  const ControlSite &source;
  int wantedWidth;
  int shown = kNoPicture;
};

// The drawing on a clear ground of so many pixels.
QPixmap RenderDrawing(const Drawing &drawing, QSize pixels);
