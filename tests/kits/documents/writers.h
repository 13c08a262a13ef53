// Small documents of CAD systems, written for tests: each wrapping by itself, to be put into one another.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct NamedData {
  std::string path, data;
};

// With small sectors below 4096 bytes a stream; folders follow from the paths, and one path may end in '/'.
struct CompoundWriter {
  int sectorBits = 9;
  std::string classId = std::string(16, '\0');

  std::string File(const std::vector<NamedData> &streams) const;
};

// The newer container of SLDPRT.
std::string PackedFileOf(const std::vector<NamedData> &streams);

// Behind a mark, in pieces.
std::string Wrapped(std::string_view data, std::size_t pieceSize = 3000);

std::string Deflated(std::string_view data, bool raw);

struct Imploder {
  bool codedLiterals = false;
  int windowBits = 6;

  std::string operator()(std::string_view data) const;
};
