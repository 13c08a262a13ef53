/*
 * Holds the process's one host table, built at the first call.
 */
#include "cfiles/base/host/host.h"

Host &host_Table() {
  static Host table;
  return table;
}
