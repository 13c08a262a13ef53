// Icons are drawings, so they are crisp at every size. A disabled one is the same without colour, and paler.
#pragma once

#include <QIcon>
#include <QSizeF>

#include "classlib/controls/Control.h"

// The units in which an icon is drawn; y runs down.
inline constexpr QSizeF kIconCanvas{24, 24};

// On the buttons of bars, and in rows of lists and menus.
inline constexpr QSize kButtonIconSize{24, 24}, kRowIconSize{16, 16};

QIcon IconOf(Drawing drawing);
// A patch of a colour.
QIcon SwatchIcon(const QColor &color);
