// The small widgets of which a page is laid out.
#pragma once

#include <QLabel>
#include <vector>

class QAbstractButton;
class QVBoxLayout;

// A label that is grey and hidden with the input that it names.
class FollowingLabel : public QLabel {
 public:
  explicit FollowingLabel(const QString &text);
  void Follow(QWidget &input);

 private:
  bool eventFilter(QObject *watched, QEvent *event) override;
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
  // Without a title it is only a container.
  GroupCard(const QString &title, QWidget &parent);
  void Watch(QWidget &input);
  // What stands below the title.
  QVBoxLayout &Body() const { return *body; }
  // What stands right of both.
  void AddAside(QWidget &widget);

 private:
  bool eventFilter(QObject *watched, QEvent *event) override;
  void paintEvent(QPaintEvent *) override;

  QLabel *heading = nullptr;
  QVBoxLayout *body;
  std::vector<QWidget *> inputs;
};

// As setChecked, but it also clears the last option of a group.
void SetChosen(QAbstractButton &option, bool chosen);
