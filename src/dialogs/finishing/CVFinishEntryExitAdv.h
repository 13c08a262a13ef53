// "Entry/Exit" of the 3-axis finishing operations and of engraving, with "Entry" and "Exit" inside it.
#pragma once

class PageSet;

// What becomes of a kind of lead or approach that the pages have no choice for.
enum class OtherLeads {
  Replaced,  // a lead by none, an approach by a vertical one
  Kept,
};

void AddFinishEntryExitPages(PageSet &pages, OtherLeads others = OtherLeads::Replaced);
