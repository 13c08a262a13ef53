// The small widgets of which a page is laid out.
#pragma once

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <vector>

#include "classlib/controls/Control.h"

// A label that is grey and hidden with the input that it names.
class FollowingLabel : public QLabel {
 public:
  explicit FollowingLabel(const QString &text);
  void Follow(QWidget &input) { input.installEventFilter(this); }

 private:
  bool eventFilter(QObject *watched, QEvent *event) override;
};

// A label that stands behind its input.
class TrailingLabel : public FollowingLabel {
 public:
  using FollowingLabel::FollowingLabel;
};

// A square button, as high as a field.
class IconButton : public QPushButton {
 public:
  IconButton(Drawing drawing, const QString &name);
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }
};

// A title with a line that runs on to the right edge.
class RuledHeading : public QLabel {
 public:
  explicit RuledHeading(const QString &text);

 private:
  void paintEvent(QPaintEvent *event) override;
};

// The frame and title of a group; the title is grey while all its inputs are.
class GroupCard : public QWidget {
 public:
  // A panel of its own, or a share of the panel around it, below a line or not.
  enum class Edge { Panel, Line, None };

  // Without a title it is only a container.
  GroupCard(const QString &title, Edge cardEdge, QWidget &parent);
  void Watch(QWidget &input);
  // What stands below the title.
  QGridLayout &Rows() const { return *rows; }
  // The rows, too, take the height that the card is given; else it stays below them.
  void GrowRows() { static_cast<QBoxLayout *>(rows->parent())->setStretchFactor(rows, 1); }
  // What stands right of both.
  void AddAside(QWidget &widget);

  // The width of the widest text that stands before a field; 0 when the card's fields need not line up with others.
  int leadWidth = 0;

 private:
  bool eventFilter(QObject *watched, QEvent *event) override;
  void paintEvent(QPaintEvent *) override;

  QLabel *heading = nullptr;
  Edge edge;
  QGridLayout *rows;
  std::vector<QWidget *> inputs;
};

// As setChecked, but it also clears the last option of a group.
void SetChosen(QAbstractButton &option, bool chosen);
