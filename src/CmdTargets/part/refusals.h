// What the user is told when something that a command needs is missing, or when it fails.
//
//   if (!part.GetStock()) return Refuse(kNoStock);
#pragma once

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/usermessage.h"

inline const UserText kNoPart{61491, "No active part! Please load part before proceeding."};
inline const UserText kNoTool{61492, "No active tool!  Please load tool before proceeding."};
inline const UserText kNoStock{61493, "No active stock! Please load stock before proceeding."};
inline const UserText kNoRegions{62074, "No regions found! Please select regions before proceeding."};
inline const UserText kInvalidParameters{62288, "Invalid parameters!  Please check your settings and try again."};
// For a toolpath from which edits have removed every motion.
inline const UserText kNoMotion{
    0, "No motion is left in the toolpath: there is nothing to post or to copy.  Generate the operation again."};

// Tells the user of a failure.
inline bool Succeeded(Status status) { return status == Status::Ok || appsup_ReportError(status) == Status::Ok; }

inline Status Refuse(const UserText &why) {
  appsup_ShowMessage(why, MessageIcon::Error);
  return Status::BadArgument;
}
