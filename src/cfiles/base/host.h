// The host table: all that the engine needs from the program above it.
//
// Engine code calls its own function (appsup_Beep), which forwards to the entry. Every entry does nothing until a
// program or a test fills it, so the engine links and runs without a window. An entry is never null.
#pragma once

#include <functional>
#include <string_view>

struct Host {
  // A modal box with the error icon, an OK button and the program's name. The id names the text in the string table
  // and is its help context.
  std::function<void(int messageId, std::string_view text)> showError = [](int, std::string_view) {};
  std::function<void()> beep = [] {};
  // Delivers the window messages that wait, then does the idle work.
  std::function<void()> pumpMessages = [] {};
};

Host &host_Table();
