// CRegistry: where the outside programs are. Whoever installs them, and not the user, writes that into the file
// quarrix-programs.ini:
//
//   [Programs]
//   DncSender=/opt/dnc/send
//
// The file is looked for in the folder "quarrix" of the user's configuration folder, and then in /etc/xdg/quarrix.
#pragma once

#include <optional>
#include <string>
#include <vector>

class CRegistry {
 public:
  CRegistry();
  explicit CRegistry(std::vector<std::string> paths) : files(std::move(paths)) {}

  // The value of the key in the first file that has it. Names are compared without case. Blanks or double quotes around
  // the value are left out.
  std::optional<std::string> ReadString(std::string_view section, std::string_view key) const;

 private:
  std::vector<std::string> files;
};
