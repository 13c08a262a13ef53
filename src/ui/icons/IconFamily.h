// The icons of the program: one for each command that has a button, by the command's id, and those of the trees' rows.
//
// An icon is a line of text in one of the tables beside this file; strokes.h says how it is read. They have the colours
// of the sheets' pictures. `shot icons FILE.png` of drive shows them all.
#pragma once

#include <QIcon>
#include <vector>

// No command has these numbers.
enum RowIcon {
  kIconGeometry = 200,
  kIconSurfaces,
  kIconNoSurfaces,
  kIconSurface,
  kIconCurves,
  kIconNoCurves,
  kIconCurve,
  kIconStock,
  kIconCutStock,
  kIconNoStock,
  kIconOperations,
  kIconParameters,
  kIconToolpath,
  kIconTools,
  kIconBallMill,
  kIconFlatMill,
  kIconBullMill,
  kIconTaperMill,
  kIconThreadMill,
  kIconFaceMill,
  kIconDovetailMill,
  kIconLollipopMill,
  kIconUserMill,
  kIconDrill,
  kIconTap,
  kIconBore,
  kIconReverseBore,
  kIconCenterDrill,
  kIconReamer,
};

// A badge in the lower right corner.
enum class IconMark { None, Pending, Outdated, Done, Clashed };

// Empty for an id that has none.
QIcon FamilyIcon(int id, IconMark mark = IconMark::None);
// In the order of the tables.
std::vector<int> FamilyIconIds();
