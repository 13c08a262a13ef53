// "Helical/Spiral": the codes and blocks of the two kinds of curve, of which a list chooses one.
#pragma once

#include "postgen/pages/ArcPage.h"

class CPPHelixSpiral : public ArcPage {
 public:
  explicit CPPHelixSpiral(CPPGPropertySheet &editor) : ArcPage(tr("Helical/Spiral"), 174, editor) {}

  ArcFormats helix, spiral;
  int interpolationType = 0;  // in view: 0 the helix, 1 the spiral

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
  ArcFormats &Formats() override { return interpolationType == 0 ? helix : spiral; }
  void SetDefaultBlocks() override;
};
