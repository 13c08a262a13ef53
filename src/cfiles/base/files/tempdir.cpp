#include "cfiles/base/files/tempdir.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace {

// Of a folder whose lock is not held yet.
constexpr std::string_view kNewSuffix = ".new";

struct ProcessFolder {
  std::string path;
  pid_t owner = 0;  // a forked child must not remove its parent's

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
  struct stat found;
  if (lstat(path.c_str(), &found) != 0 || !S_ISDIR(found.st_mode) || found.st_uid != geteuid()) return false;
  return (found.st_mode & ACCESSPERMS) == S_IRWXU || chmod(path.c_str(), S_IRWXU) == 0;
}

// The lock lasts until the descriptor is closed or the process dies. -1 when somebody has it, or there is no such file.
int TakeLock(const std::string &folder, int openFlags) {
  const int file = open((folder + "/lock").c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | openFlags, S_IRUSR | S_IWUSR);
  if (file < 0 || flock(file, LOCK_EX | LOCK_NB) == 0) return file;
  close(file);
  return -1;
}

Status MakeLockedFolder(std::string &path) {
  std::string made = path + std::to_string(getpid()) + "-XXXXXX";
  if (!mkdtemp(made.data())) return Status::CannotOpenFile;
  const std::string unfinished = made + kNewSuffix.data();
  const bool locked = std::rename(made.c_str(), unfinished.c_str()) == 0 && TakeLock(unfinished, O_CREAT) >= 0;
  if (!locked || std::rename(unfinished.c_str(), made.c_str()) != 0) return Status::CannotOpenFile;
  path = made + '/';
  return Status::Ok;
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
  if (ours.owner != getpid() || access(ours.path.c_str(), F_OK) != 0) {  // a cleaner may have removed it
    std::string path;
    QX_TRY(tempdir_UserFolder(path));
    QX_TRY(MakeLockedFolder(path));
    ours.path = path;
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

void tempdir_RemoveDeadFolders() {
  std::string user;
  if (tempdir_UserFolder(user) != Status::Ok) return;
  std::error_code ignored;
  for (std::filesystem::directory_iterator entry(user, ignored), end; entry != end; entry.increment(ignored)) {
    const int lock = entry->path().extension() == kNewSuffix ? -1 : TakeLock(entry->path(), 0);
    if (lock < 0) continue;
    std::filesystem::remove_all(entry->path(), ignored);
    close(lock);
  }
}
