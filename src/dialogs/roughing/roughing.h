// The sheets of roughing and re-roughing. The pages that other families use too have headers of their own.
#pragma once

class PageSet;

void AddHorizontalRoughingPages(PageSet &pages);
void AddPlungeRoughingPages(PageSet &pages);
