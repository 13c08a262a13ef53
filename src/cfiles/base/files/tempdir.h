// Where temporary things go. The system's temporary folder ($TMPDIR, else /tmp) is shared by all users, so ours is
//
//   quarrix-UID/            only this user can enter it
//   quarrix-UID/QXLog.txt
//   quarrix-UID/PID-XXXXXX/ the files of one process; removed when it ends
//   quarrix-UID/PID-XXXXXX/lock  locked while it lives, so that the folder of a killed one can be told
//
// Each routine makes the folder if need be. CannotOpenFile when that fails, or when what stands under the user's
// folder's name is a link or somebody else's. The paths of folders end in '/'.
#pragma once

#include <string>

#include "cfiles/base/status.h"
#include "cfiles/base/util.h"

Status tempdir_UserFolder(std::string &folder);
Status tempdir_ProcessFolder(std::string &folder);
Status tempdir_LogPath(std::string &path);

// Removes the folders that dead processes have left.
void tempdir_RemoveDeadFolders();

// A file that is gone afterwards, and before: nobody must read that of an earlier run.
struct TemporaryFile {
  explicit TemporaryFile(std::string chosen) : path(std::move(chosen)) { util_RemoveFile(path); }
  ~TemporaryFile() { util_RemoveFile(path); }
  TemporaryFile(const TemporaryFile &) = delete;
  TemporaryFile &operator=(const TemporaryFile &) = delete;

  const std::string path;
};
