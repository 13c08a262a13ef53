// The kernel's file interface: the modelling kernel opens no file itself but calls these functions, with a key in place
// of a name.
//
//   const PkFrustrum frustrum = fru_Callbacks();
//   PK_SESSION_register_frustrum(&frustrum);
//
// The key is a path without its extension, which follows from the file's kind and form: parts/Part as text is
// parts/Part.x_t. When there is no such file, one is read whose name differs only in case. At most 32 files are open at
// a time. Written files begin with the kernel's text header, and reading can pass over one.
//
// The functions tell their failures by PkIfail. All but start, abort and free refuse while nothing is started.
#pragma once

#include "kits/pskernel/pskernel.h"

PkFrustrum fru_Callbacks();
