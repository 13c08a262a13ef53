/*
 * Hands out the process's one table, built on first use.
 */
#include "cfiles/base/host.h"

Host &host_Table() {
  static Host table;
  return table;
}
