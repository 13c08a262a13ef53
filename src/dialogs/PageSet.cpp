/*
 * Moves the values of the blocks into the pages and back, page by page in the order of the tabs. A
 * save settles fields that two pages share by comparing three states: as loaded, as the pages
 * before left them, and as the current page wrote them.
 */
#include "dialogs/PageSet.h"

#include "cfiles/machining/mop.h"

void PageSet::LoadFrom(const MopBlocks &blocks) const {
  for (const auto &page : pages) page->LoadFrom(blocks);
}

namespace {

// Direction, compensation and transfer stand on the pages of roughing and of finishing.
void KeepEarlierChanges(const MopStrategy &loaded, const MopStrategy &before, MopStrategy &now) {
  // With climb loaded, an earlier page that saved conventional and a later one that still says
  // climb, the later value equals the loaded one, so conventional is put back.
  const auto keep = [](const auto &first, const auto &earlier, auto &value) {
    if (value == first) value = earlier;
  };
  keep(loaded.cut.cutDirection, before.cut.cutDirection, now.cut.cutDirection);
  keep(loaded.cut.compensation(), before.cut.compensation(), now.cut.compensation());
  keep(loaded.entryExit.linkMode, before.entryExit.linkMode, now.entryExit.linkMode);
  keep(loaded.entryExit.linkClearance, before.entryExit.linkClearance, now.entryExit.linkClearance);
}

}  // namespace

void PageSet::SaveTo(MopBlocks &blocks) const {
  const MopBlocks loaded = blocks;
  for (const auto &page : pages) {
    const MopBlocks before = blocks;
    page->SaveTo(blocks);
    if (blocks.strategy) KeepEarlierChanges(*loaded.strategy, *before.strategy, *blocks.strategy);
  }
}
