#include <csignal>
#include <vector>

#include "postc/postc.h"

int main(int count, char **words) {
  std::signal(SIGXFSZ, SIG_IGN);  // a limit on the size of files is to end a run as a full disk does
  return postc_Main(std::vector<std::string>(words + 1, words + count));
}
