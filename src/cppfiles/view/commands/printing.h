// What prints the 3D view and the reports.
#pragma once

#include <QPrinter>

// A printer for the dialogs, at its finest. Where there is none, they propose a PDF file beside the part, named after
// it.
class PartPrinter : public QPrinter {
 public:
  PartPrinter();
};
