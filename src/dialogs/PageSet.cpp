#include "dialogs/PageSet.h"

void PageSet::LoadFrom(const MopBlocks &blocks) const {
  for (const auto &page : pages) page->LoadFrom(blocks);
}

void PageSet::SaveTo(MopBlocks &blocks) const {
  for (const auto &page : pages) page->SaveTo(blocks);
}
