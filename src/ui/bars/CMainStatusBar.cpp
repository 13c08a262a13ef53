/*
 * Lays out the status bar from left to right: a progress and message widget that stretches, then
 * panes of fixed width with the snap buttons among them. One table, kSnaps, feeds both the
 * commands and the buttons, and its ids join the two. Running a snap command flips a bit in the
 * document's settings, and its checked state is read back from that same bit, so no copy of it is
 * held here.
 */
#include "ui/bars/CMainStatusBar.h"

#include <list>

#include "classlib/Language.h"
#include "classlib/commands/Command.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"
#include "classlib/look/icons.h"
#include "cppfiles/document/LumDoc.h"
#include "ui/bars/ButtonBar.h"
#include "ui/bars/DockBar.h"

namespace {

struct Snap {
  int id;
  const char *name, *prompt;
  // Says which member of Settings holds the bit, since the snaps are spread over two of them,
  // snapModes and objectSnaps.
  int Settings::*bits;
  int bit;
};

constexpr auto kModes = &Settings::snapModes, kObjects = &Settings::objectSnaps;

constexpr Snap kSnaps[] = {
    {59145, "Grid Snap", "Points snap to the grid", kModes, kSnapToGrid},
    {59144, "Ortho Snap", "Points snap at right angles to the last point", kModes, kSnapOrtho},
    {59150, "Origin Point Snap", "Points snap to the origins of coordinate systems", kModes, kSnapToOrigins},
    {59142, "End Point Snap", "Points snap to the ends of lines and arcs", kObjects, kSnapEnd},
    {59143, "Mid Point Snap", "Points snap to the middles of lines and arcs", kObjects, kSnapMid},
    {59146, "Center Point Snap", "Points snap to the centers of arcs", kObjects, kSnapCentre},
    {59147, "Intersection Point Snap", "Points snap to where curves cross", kObjects, kSnapIntersection},
    {59149, "Quad Point Snap", "Points snap to the quadrant points of arcs", kObjects, kSnapQuadrant}};

// Both lambdas keep a reference to the entry, so it must outlive the command. The entries of
// kSnaps do, being static; a temporary Snap would not.
CommandDeclaration DeclarationOf(const Snap &snap) {
  return {.id = snap.id,
          .name = snap.name,
          .prompt = snap.prompt,
          .checked = [&snap] { return (CLumDoc::Get().settings.*snap.bits & snap.bit) != 0; },
          .whileBusy = true,
          .run = [&snap] { CLumDoc::Get().settings.*snap.bits ^= snap.bit; }};
}

// A list leaves each Command at its address while others are added and when the list itself is
// moved out of the lambda.
const std::list<Command> kSnapCommands = [] {
  std::list<Command> commands;
  for (const Snap &snap : kSnaps) commands.emplace_back(DeclarationOf(snap));
  return commands;
}();

// Rounding can leave a minus sign on zero: -0.0004 prints as "-0.000" and is shown as "0.000",
// while -0.0006 stays "-0.001".
QString Coordinate(double value) {
  const QString text = QString::asprintf("%.3f", value);
  return text == "-0.000" ? text.mid(1) : text;
}

}  // namespace

CMainStatusBar::CMainStatusBar(CommandRouter &router) {
  setObjectName(QString::number(kStatusBarId));
  addPermanentWidget(&progress, 1);
  AddPane(tool, 59140, QString(kToolTextLength, '0'));
  AddPane(moveNumber, 59151, "Goto 0000000");
  AddSnaps(router);
  AddPane(units, 59152, "INCH");
  AddPane(position, 62002, "-0000.000,-0000.000,-000.000");
  SetGotoNumber(0);
  SetCursorPosition({});
}

void CMainStatusBar::AddPane(QLabel &pane, int id, const QString &widestText) {
  pane.setProperty(kControlIdProperty, id);
  // With Qt's automatic format, a text with angle brackets could be taken for markup.
  pane.setTextFormat(Qt::PlainText);
  pane.setAlignment(Qt::AlignCenter);
  // The sample text sets the width once, so the neighbours don't shift while the text changes.
  pane.setFixedWidth(fontMetrics().horizontalAdvance(widestText) + Em(1));
  addPermanentWidget(&pane);
}

void CMainStatusBar::AddSnaps(CommandRouter &router) {
  Menu buttons;
  for (const Snap &snap : kSnaps) buttons.entries.emplace_back(snap.id, snap.name);
  auto *snaps = new ButtonBar(buttons, router);
  snaps->setIconSize(kRowIconSize);
  snaps->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  addPermanentWidget(snaps);
}

void CMainStatusBar::SetGotoNumber(int number) { moveNumber.setText(tr("Goto %1").arg(number)); }

void CMainStatusBar::SetUnitsText(bool metric) {
  units.setText(metric ? NumberedText(62161, "MM") : NumberedText(62160, "INCH"));
}

void CMainStatusBar::SetCursorPosition(const Vec3 &point) {
  position.setText(Coordinate(point.x) + ',' + Coordinate(point.y) + ',' + Coordinate(point.z));
}
