// CCadToolsBar: the palette of the drawing commands, with a tab for each family.
#pragma once

#include "ui/bars/ButtonBar.h"
#include "ui/bars/DockBar.h"

class CCadToolsBar : public DockBar {
 public:
  CCadToolsBar(std::vector<Menu> commandFamilies, CommandRouter &router);

 private:
  std::vector<Menu> families;
};
