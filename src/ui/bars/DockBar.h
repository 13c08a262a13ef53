// DockBar: a pane of the main window that the user can drag to another side, float, size and close. Docking is Qt's;
// this adds the slim grip, and the id by which the View menu and the saved layout know it.
//
// The other bars of this folder: CMainStatusBar.h with CProgressBar.h, CCommandLineDlg.h with TypedValues.h,
// CCadToolsBar.h, CTextBar.h, CLayerCombo.h, and ButtonBar.h for any row of commands.
#pragma once

#include <QDockWidget>

// Each is also the command that shows or hides its bar.
enum BarId {
  kStatusBarId = 59393,
  kBrowserId = 59600,
  kCommandInputBarId = 59601,
  kToolpathEditorBarId = 59602,
  kCadToolsBarId = 59603,
  kMainBarId = 59604,
  kViewBarId = 59605,
  kTextBarId = 59606,
};

class DockBar : public QDockWidget {
 public:
  // Dots across the top, dots down the left side, or the caption with a close box.
  enum class Grip { Top, Left, Caption };

  DockBar(BarId id, const QString &caption, Qt::DockWidgetAreas sides, Grip grip = Grip::Caption);

 private:
  void paintEvent(QPaintEvent *event) override;
};

// For a tool bar with lists, which at the side would take the room of a pane.
inline constexpr Qt::ToolBarAreas kWideToolBarAreas = Qt::TopToolBarArea | Qt::BottomToolBarArea;

inline constexpr Qt::DockWidgetAreas kLeftOrRight = Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea,
                                     kTopOrBottom = Qt::TopDockWidgetArea | Qt::BottomDockWidgetArea;
