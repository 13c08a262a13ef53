// The cursors of the 3D view, drawn at the screen's scale.
#pragma once

#include <QCursor>

#include "cppfiles/frame/MouseHandler.h"

QCursor CursorOf(CursorId id, qreal scale);
