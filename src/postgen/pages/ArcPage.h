// What the pages of arcs and of helices share: a block format for each plane, of which a list chooses one.
#pragma once

#include <array>

#include "postgen/editor/PostPage.h"
#include "postgen/pages/blocks.h"

// The codes and blocks of one kind of curve.
struct ArcFormats {
  std::string clockwiseCode, cclockwiseCode;
  std::array<std::string, kPlaneCount> blocks;  // by PostPlane
};

class ArcPage : public PostPage {
 public:
  using PostPage::PostPage;

  int plane = 0;  // the one in view; it is not stored
  std::string sampleOutput;

 protected:
  // The formats of the plane in view.
  virtual ArcFormats &Formats() = 0;
  virtual void SetDefaultBlocks() = 0;

  Group CodeGroup();
  Group BlockGroup(const QString &caption, int lines);

 private:
  void DrawSamples() override;
};
