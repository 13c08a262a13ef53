// The sheets of the 3-axis finishing operations. Those that cut level by level are in levels.cpp, those that cover
// areas in areas.cpp, those that follow corners in corners.cpp, and those that follow a centre, curves or a program in
// guided.cpp. Most end with the pages of CVFinishEntryExitAdv.h.
#pragma once

class PageSet;

void AddHorizontalFinishingPages(PageSet &pages);
void AddHorizontalHillPages(PageSet &pages);

void AddParallelFinishingPages(PageSet &pages);
void AddParallelHillPages(PageSet &pages);
void AddPlateauPages(PageSet &pages);
void AddPocketFinishingPages(PageSet &pages);

void AddPencilPages(PageSet &pages);
void AddValleyPages(PageSet &pages);

void AddRadialPages(PageSet &pages);
void AddSpiralPages(PageSet &pages);
void AddCurvePages(PageSet &pages);
void AddBetweenCurvesPages(PageSet &pages);
void AddReversePostPages(PageSet &pages);
