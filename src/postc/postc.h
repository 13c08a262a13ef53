// QXPostC, the console post-processor:
//
//   QXPostC POST.spm IN.cls OUT.nc x [OUT.lis]
//
// The fourth argument means nothing but must be there. The result is told only on the console, in the last line: the
// exit code is 0. Lines before it that begin with "Note: " are for the user, and so are the reasons for errors, on the
// error stream. QXPOST_DOT_CHAR gives another decimal character; PostOptions has the other environment variables.
#pragma once

#include <span>
#include <string>

#include "ppg/post.h"

// The arguments after the program's name; gives the exit code.
int postc_Main(std::span<const std::string> arguments);

inline Owned<PostRunContext> postc_CreateContext() { return MakeOwned<PostRunContext>(); }
inline void postc_ClearInputList(PostRunContext &context) { array_Clear(context.inputPaths); }
inline void postc_FreeContext(Owned<PostRunContext> &context) { context.reset(); }
