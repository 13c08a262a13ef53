// Small A3DS documents, written for tests.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct A3dsRecord {
  std::string partition;
  bool wanted = true;
};

struct A3dsWriter {
  // Of a model; see the table in A3dsDocument.cpp for others.
  std::string classId = std::string("\x3A\x40\x4D\x80\x5B\xD0\xD0\x11\xAB\x60\xD8\x04\x36\0\0\0", 16);
  std::uint32_t signature[2] = {0xA3D5CAD1, 0x375B07AA};
  int contentVersion = 3;
  bool compressed = true;
  bool wrongSum = false;
  int dataVersion = 1;  // of 0: every record is wanted

  std::string File(const std::vector<A3dsRecord> &records) const;
};
