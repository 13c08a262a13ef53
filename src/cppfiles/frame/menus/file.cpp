/*
 * Builds the File menu from one list, in which the knowledge base commands form a nested submenu.
 */
#include "cppfiles/frame/menus/mainmenu.h"

Menu FileMenu() {
  const Menu knowledge{"&Knowledge Base", {{34003, "&Load Knowledge Base..."}, {34004, "&Save Knowledge Base..."}}};
  // An ampersand marks the access key. In the four items from 57616 to 57619 the digit is the
  // whole label and the access key at once.
  return {"&File",
          {{57600, "&New"},
           {57601, "&Open..."},
           {57603, "&Save"},
           {57604, "Save &As..."},
           kSeparator,
           {32854, "Import Curves..."},
           {32865, "Export Regions..."},
           {32866, "Export to Ascii STL"},
           {34002, "Export to &Binary STL"},
           {32994, "Export Simulation Model to STL"},
           kSeparator,
           knowledge,
           {34005, "Run &Batch Job..."},
           kSeparator,
           {57607, "&Print..."},
           {57609, "Print Pre&view"},
           kSeparator,
           {57616, "&1"},
           {57617, "&2"},
           {57618, "&3"},
           {57619, "&4"},
           kSeparator,
           {57665, "E&xit"}}};
}
