// The widget of a Number: a line edit as wide as its digits, with two arrows at its right end.
#pragma once

#include <QWidget>
#include <functional>

class QAbstractButton;
class QLineEdit;

class SpinArrows : public QWidget {
 public:
  // `onStep` is given 1 for up and -1 for down.
  explicit SpinArrows(const std::function<void(int)> &onStep);

  QAbstractButton &Up() const { return *up; }
  QAbstractButton &Down() const { return *down; }

 private:
  QAbstractButton *up, *down;
};

class NumberField : public QWidget {
 public:
  explicit NumberField(int significantDigits);

  QLineEdit &Edit() const { return *edit; }
  SpinArrows &AddArrows(const std::function<void(int)> &onStep);

  QSize sizeHint() const override;

 private:
  void resizeEvent(QResizeEvent *) override;
  void keyPressEvent(QKeyEvent *event) override;
  int ArrowsWidth() const;

  int digits;
  QLineEdit *edit;
  SpinArrows *arrows = nullptr;  // no child of the edit, which would disable them with itself
};
