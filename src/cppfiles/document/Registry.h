// CRegistry: where the outside programs are. That is no choice of the user's but of whoever installs them, in the file
// quarrix-programs.ini:
//
//   [Programs]
//   DncSender=/opt/dnc/send
//
// It is looked for in the folder "quarrix" of the user's configuration folder, and then in /etc/xdg/quarrix.
#pragma once

#include <optional>
#include <string>
#include <vector>

class CRegistry {
 public:
  CRegistry();
  explicit CRegistry(std::vector<std::string> paths) : files(std::move(paths)) {}

  // From the first file that has the key; names are compared without case. The text is as it is stored, but for blanks
  // or double quotes around it.
  std::optional<std::string> ReadString(std::string_view section, std::string_view key) const;

 private:
  std::vector<std::string> files;
};
