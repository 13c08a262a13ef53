// CTextBar: the font, style, alignment and height in which the text command writes.
#pragma once

#include <QComboBox>
#include <QLabel>
#include <QToolBar>

enum class TextAlignment { BottomLeft, TopLeft, TopRight, BottomRight };

struct TextBarSettings {
  QString faceName;
  bool bold = false, italic = false, underline = false;
  TextAlignment alignment{};
  double height = 0;
};

class CTextBar : public QToolBar {
 public:
  CTextBar();

  // A height that is no number leaves the last one that was; a new one joins the list.
  TextBarSettings ReadSettings();
  // The height starts anew when the units change.
  void FollowUnits(bool isMetric);
  void SetSwatch(const QColor &color);

 private:
  QAction *AddStyle(int id, const QString &letter, const QString &name, void (QFont::*set)(bool));
  void AddList(QComboBox &list, int id, const QString &name);
  void showEvent(QShowEvent *event) override;

  QComboBox faces, heights, alignments;
  QLabel swatch;
  QAction *bold, *italic, *underline;
  std::optional<bool> metric;
  double lastHeight = 0;
};
