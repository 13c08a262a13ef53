#pragma once

#include <QImage>

// Every icon of the program at 48, 24 and 16 pixels, and disabled.
QImage IconSheet();
