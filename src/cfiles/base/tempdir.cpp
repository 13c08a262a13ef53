/*
 * Makes the user's private folder under the shared temporary one, and within it a folder for this
 * process, made at the first request and removed at normal exit. The log path builds on the user's
 * folder alone.
 */
#include "cfiles/base/tempdir.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace {

struct ProcessFolder {
  std::string path;
  pid_t owner = 0;  // a forked child must not remove its parent's

  // Owner 0 equals no process's id, so nothing is removed when no folder was made.
  ~ProcessFolder() {
    std::error_code ignored;
    if (owner == getpid()) std::filesystem::remove_all(path, ignored);
  }
};

std::string SharedFolder() {
  const char *chosen = std::getenv("TMPDIR");
  return chosen && *chosen ? chosen : "/tmp";
}

bool MakePrivateFolder(const std::string &path) {
  mkdir(path.c_str(), S_IRWXU);  // made now or earlier: what counts is what stands there
  // lstat doesn't follow a link, so a link to a directory fails the S_ISDIR test.
  struct stat found;
  if (lstat(path.c_str(), &found) != 0 || !S_ISDIR(found.st_mode) || found.st_uid != geteuid()) return false;
  return (found.st_mode & ACCESSPERMS) == S_IRWXU || chmod(path.c_str(), S_IRWXU) == 0;
}

}  // namespace

Status tempdir_UserFolder(std::string &folder) {
  const std::string path = SharedFolder() + "/quarrix-" + std::to_string(geteuid());
  if (!MakePrivateFolder(path)) return Status::CannotOpenFile;
  folder = path + '/';
  return Status::Ok;
}

Status tempdir_ProcessFolder(std::string &folder) {
  static ProcessFolder ours;
  // Also true in a forked child, which inherits the parent's entry and so gets a folder of its
  // own.
  if (ours.owner != getpid()) {
    std::string path;
    QX_TRY(tempdir_UserFolder(path));
    path += std::to_string(getpid()) + "-XXXXXX";
    if (!mkdtemp(path.data())) return Status::CannotOpenFile;
    ours.path = path + '/';
    // Set last, so that a failure before this leaves the entry unclaimed and the next call tries
    // again.
    ours.owner = getpid();
  }
  folder = ours.path;
  return Status::Ok;
}

Status tempdir_LogPath(std::string &path) {
  QX_TRY(tempdir_UserFolder(path));
  path += "QXLog.txt";
  return Status::Ok;
}
