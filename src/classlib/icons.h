// Icons are drawings, so they are crisp at every size. A disabled one is the same without colour, and paler.
#pragma once

#include <QIcon>
#include <QSizeF>

#include "classlib/Control.h"

// The units in which an icon is drawn; y runs down.
inline constexpr QSizeF kIconCanvas{24, 24};

QIcon IconOf(Drawing drawing);
