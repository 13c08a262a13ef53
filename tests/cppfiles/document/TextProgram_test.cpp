/*
 * Points the XDG folders at a made-up configuration whose default editor for plain text is
 * own-editor.desktop, and checks the argument list that desktop_CommandForText builds from its
 * Exec line.
 */
#include "cppfiles/document/TextProgram.h"

#include <cstdlib>
#include <filesystem>

#include "support/check.h"
#include "support/files.h"

namespace {

// xdg-mime passes over an entry whose program is not there.
TEST(TextProgram, IsTheDesktopsOwnForPlainText) {
  setenv("XDG_CONFIG_HOME", TempPath("config").c_str(), 1);
  setenv("XDG_DATA_HOME", TempPath("data").c_str(), 1);
  for (const char *folder : {"config", "data/applications"}) std::filesystem::create_directories(TempPath(folder));
  WriteTempFile("config/mimeapps.list", "[Default Applications]\ntext/plain=own-editor.desktop\n");
  // The path takes the place of %U as one argument despite its blank; %i leaves nothing.
  WriteTempFile("data/applications/own-editor.desktop",
                "[Desktop Entry]\nType=Application\nName=Own\nExec=cat --title \"The \\\"program\\\"\" %U %i\n");
  EXPECT_EQ(desktop_CommandForText("/nc/a b.nc"),
            (std::vector<std::string>{"cat", "--title", "The \"program\"", "/nc/a b.nc"}));
}

}  // namespace
