// The delta store: rollback data of the kernel's partitions, in memory. A delta is written once, and then read from its
// start as often as needed. The functions give 0 or the kernel's code of the failure, which they print too.
#pragma once

#include "kits/pskernel/pskernel.h"

inline constexpr int kStartDeltas = 1, kStopDeltas = 2;

// 1 when done, 0 when refused.
int FRU__delta_init(int action);

int FRU_delta_open_for_write(int mark, int *key);
int FRU_delta_open_for_read(int key);
int FRU_delta_write(int key, int length, const char *data);
int FRU_delta_read(int key, int length, char *buffer);  // null passes the bytes over
int FRU_delta_close(int key);
int FRU_delta_delete(int key);

inline constexpr PkDelta kDeltaCallbacks{FRU_delta_open_for_write, FRU_delta_open_for_read, FRU_delta_close,
                                         FRU_delta_write,          FRU_delta_read,          FRU_delta_delete};
