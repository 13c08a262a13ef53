// The sheets of the operations that use the rotary table.
#pragma once

class PageSet;

void AddRotateTablePages(PageSet &pages);
void AddFourthAxisFinishingPages(PageSet &pages);
void AddFourthAxisEngravingPages(PageSet &pages);
