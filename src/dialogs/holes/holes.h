// The sheets of holes: the machine's cycles (cycles.cpp), and holes and threads that are milled (milled.cpp).
#pragma once

class PageSet;

void AddDrillingPages(PageSet &pages);
void AddTappingPages(PageSet &pages);
void AddBoringPages(PageSet &pages);
void AddReverseBoringPages(PageSet &pages);

void AddHolePocketingPages(PageSet &pages);
void AddThreadMillingPages(PageSet &pages);
