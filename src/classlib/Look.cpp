/*
 * Gives the application Qt's Fusion style in place of the platform's own.
 */
#include "classlib/Look.h"

#include <QApplication>

void ApplyLook() { QApplication::setStyle("Fusion"); }
