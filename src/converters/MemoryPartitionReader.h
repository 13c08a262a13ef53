// MemoryPartitionReader: lets the kernel receive a partition from memory, through its application I/O.
#pragma once

#include <cstring>
#include <string_view>

#include "kits/pskernel/pskernel.h"

class MemoryPartitionReader {
 public:
  // 0, the kernel's error, or kA3dsReaderTaken while another reader is receiving. The data must stay until it is done.
  int Receive(std::string_view data, KernelTag &partition);

 private:
  static constexpr int kStream = 1;

  static int OpenRead(const char *key, int *stream);
  static int Close(int stream);
  template <class Item>
  static int Read(int stream, int count, Item *items);

  static MemoryPartitionReader *registered;

  std::string_view rest;
  bool open = false;
};
