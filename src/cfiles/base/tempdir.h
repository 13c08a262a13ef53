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

Status tempdir_UserFolder(std::string &folder);
Status tempdir_ProcessFolder(std::string &folder);
Status tempdir_LogPath(std::string &path);

// Removes the folders that dead processes have left.
void tempdir_RemoveDeadFolders();
