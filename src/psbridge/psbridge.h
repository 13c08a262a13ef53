// The bridge to the modelling kernel: libpsbridge.so starts it, and lets it read parts out of the documents of other
// CAD systems. It exports what is declared here.
//
//   if (PSIFInitFrustrum("P_SCHEMA=/opt/quarrix/Schema", "/tmp/quarrix/QXJournal") != 0) return 1;
//   KernelTag partition = 0;
//   int error = SE_ReadBodyFromDocument("/parts/knob.par", &partition);
//
// Paths are UTF-8. After a failure PK_ERROR_ask_last has the reason.
#pragma once

#include "kits/pskernel/pskernel.h"

extern "C" {

// Once a process, before any part is read: puts the assignment into the environment, and starts the kernel with files,
// and with a journal unless its key is empty. 0, or -50.
int PSIFInitFrustrum(const char *assignment, const char *journalKey);
// Deletes every part of the session. The array is released already: only the count is of use.
void PSIFDeleteParts(std::int32_t *count, KernelTag **parts);
// Makes the kernel fail whenever it would roll a partition back. The two are one function. 0, or the kernel's error.
int SE_RollbackFrustrumRegistration();
int SW_RollbackFrustrumRegistration();

// Callbacks for the length of one receive, whose key is then the path of a PAR or SLDPRT document; memory is handled as
// by the current ones.
void SE_setup_frustrum(const PkFrustrum *current, PkFrustrum *document);
void SW_setup_frustrum(const PkFrustrum *current, PkFrustrum *document);

// The part of a PAR document, in a new partition; its tag may go to null. 0, or the kernel's error.
int SE_ReadBodyFromDocument(const char *path, KernelTag *partition);
// The bodies of an SLDPRT document, in its active configuration; the options are for documents before version 2500, and
// may be null. The array is released with free. 0; 1 for what is no document; -50; -7; or the kernel's error.
int SW_ReadBodyFromDocument(const char *path, const PkPartReceiveOptions *options, std::int32_t *count,
                            KernelTag **bodies);
}
