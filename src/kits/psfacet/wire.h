// How the kernel talks with the program psfacet, which meshes the faces of bodies. It is started without arguments,
// reads requests from its standard input and answers on its standard output, until its input ends.
//
// A message is its kind, the number of bytes that follow (both int32), and those bytes. A list is an int32 count and
// its items, a text a list of bytes. Lengths are metres (doubles), in the coordinates of the body.
//
// A mesh is whole: triangles share their points, every face of the body has some unless it is narrower than the
// tolerance, and a solid is closed, with each edge between two triangles that run along it in opposite directions. A
// body that can't be meshed so, or of which nothing is left, is a failure.
#pragma once

#include <cstdint>

enum class PsRequest : std::int32_t {
  // Transmit data, just the bytes of the file; they replace earlier ones. It has no answer.
  Data = 1,
  // The index of a body's node (int32), and how far the triangles may lie from the faces. It has one answer.
  Facet = 2,
};

enum class PsAnswer : std::int32_t {
  // List of points x, y, z; list of triangles (none for a wire), each four int32: the places of its points in the first
  // list, counterclockwise seen from outside, and the index of the face's node; list of the other, narrow faces, each
  // the index of its node (int32).
  Mesh = 1,
  // How many faces are known to be wrong (int32; 0 for another reason); the reason, a sentence for the user (text).
  Failure = 2,
};

// Wrong numbers in the data can keep it busy for long, and OpenCASCADE can crash on them. So allow each request this
// processor time (ChildProcess::AllowProcessorSeconds), and start the program again, with the data, after its end.
constexpr double PsAllowedSeconds(int facesOfBody) { return 30 + 0.25 * facesOfBody; }
