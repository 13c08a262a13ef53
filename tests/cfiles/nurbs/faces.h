// Trimmed faces for tests and benchmarks, and the brute force that judges their meshes.
#pragma once

#include <string>

#include "cfiles/mesh/geom.h"
#include "support/random.h"

// The loops are curves over the unit square, which stands for the parameter range. Without any it is untrimmed.
Owned<NurbsFace> FaceOf(NlibSurface surface, std::vector<NlibCurve> loops);

// A square plate with round holes at random places, always equally dense.
Owned<NurbsFace> PlateWithHoles(Random &random, int holeCount);

// The first fault, or nothing. At random points: the face is within 1.5 tolerances of the mesh, and the mesh of the
// face; and every open edge lies on the face's border, of which seams and poles are no part. The face is what lies
// inside an odd number of loops. Its surface must not come near to itself.
std::string FaultOfFacets(Random &random, const NurbsFace &face, const Mesh &mesh, double tolerance);
