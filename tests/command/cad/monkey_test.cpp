#include "command/edit/Monkey.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "support/check.h"

namespace {

// Every command of the CAD tools bar.
TEST(CadMonkey, AfterEscapeTheViewAlwaysSelects) {
  std::vector<int> commands;
  for (const Menu &family : DrawingFamilies()) {
    for (const MenuEntry &entry : family.entries) {
      if (entry.id != 0) commands.push_back(entry.id);
    }
  }
  Monkey(commands).Play(3000);
}

}  // namespace
