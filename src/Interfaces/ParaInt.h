// Solid parts by way of the modelling kernel (kits/pskernel), which facets them itself: X_T and X_B files, and PAR
// documents. psbridge must have started the kernel.
//
//   std::vector<KernelTag> bodies;
//   QX_TRY(ParaInt_ReadPartFile("/parts/knob.x_t", bodies));
//   QX_TRY(ParaInt_FacetBodies(metric, "/parts/knob", 2 * tolerance, bodies, geom));
//
// All give KernelFailed for what the kernel refuses, with the reason in ParaInt_Reason, and Aborted on cancel. There is
// one kernel: receiving a part deletes those that it had.
#pragma once

#include <string>
#include <vector>

#include "cfiles/mesh/geom.h"
#include "kits/pskernel/pskernel.h"

// An X_T or X_B file. Loose bodies come first, then those that assemblies place.
Status ParaInt_ReadPartFile(const std::string &path, std::vector<KernelTag> &bodies);
// The key is the path without its extension; kPkBinary stands for x_b.
Status ParaInt_ReceivePartFile(const std::string &key, PkForm form, std::vector<KernelTag> &bodies);
Status ParaInt_ReadSolidEdgeBodies(const std::string &path, std::vector<KernelTag> &bodies);
Status ParaInt_AssemblyBodies(KernelTag assembly, std::vector<KernelTag> &bodies);
Status ParaInt_BodiesOf(const std::vector<KernelTag> &parts, std::vector<KernelTag> &bodies);
// For documents of CAD systems, where sheets are what a solid was built with: takes them out, unless there is no solid.
Status ParaInt_LeaveOutSheets(std::vector<KernelTag> &bodies, int &leftOut);

// Makes one mesh for each body that has faces, in millimetres or inches like the tolerance; null without bodies. One
// body that can't be faceted fails them all: a part with a hole would be gouged. OutOfMemory when the meshes would take
// more than half of the memory.
Status ParaInt_FacetBodies(bool metric, const std::string &name, double tolerance, const std::vector<KernelTag> &bodies,
                           Owned<Geom> &geom);
Status ParaInt_FacetBody(bool metric, const std::string &name, double tolerance, KernelTag body, Owned<Mesh> &mesh);

// Gives back the memory that the kernel has for the parts, which receiving another one does, too.
Status ParaInt_DeleteParts();

// Why the kernel failed last: a sentence or two for the user, or "".
std::string ParaInt_Reason();
