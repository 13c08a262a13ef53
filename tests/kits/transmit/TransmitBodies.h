// Bodies in transmit data, built from curves, surfaces and loops, for tests of whoever reads parts.
//
//   TransmitWriter data;
//   TransmitBody box(data);
//   box.AddPolyhedron(corners, faces);
//   const int body = box.Finish();
//
// and ready-made ones. Lengths are metres; numbers of nodes are those of the writer.
#pragma once

#include <array>
#include <vector>

#include "kits/transmit/TransmitWriter.h"

// Starts with '+' of a surface whose natural normal points outwards. Turned ones are the same body, told in another
// way.
enum class FaceSenses { AsSurface, BothTurned };

class TransmitBody {
 public:
  // An edge, and whether the loop runs along it. Seen from outside, the face is to the left.
  struct Use {
    int edge;
    bool forward = true;
  };
  using Loop = std::vector<Use>;

  explicit TransmitBody(TransmitWriter &itsData) : data(itsData) {}

  int AddVertex(const Vec3 &point);
  // It runs with its curve. Without vertices it is the whole of a closed curve.
  int AddEdge(int curve, int from = 0, int to = 0);
  int AddLine(int from, int to);
  // The sense is that of the face on the surface, as '+' or '-'. A loop without edges is a tip or a pole.
  int AddFace(int surface, char sense, const std::vector<Loop> &loops);
  // Plane faces, each by the places of its corners, counterclockwise seen from outside.
  void AddPolyhedron(const std::vector<Vec3> &corners, const std::vector<std::vector<int>> &faces,
                     FaceSenses senses = FaceSenses::AsSurface);
  // A kind is 1 for a solid, 2 for a wire, 3 for a sheet and 6 for a general body. Gives the body.
  int Finish(int kind = 1);

 private:
  struct Edge {
    int node = 0, from = 0, to = 0;
    int fins[2] = {0, 0};  // with it, against it
  };

  int AddFin(int loop, Use use);

  TransmitWriter &data;
  std::vector<Edge> edges;
  std::vector<int> faces;
};

// Solids.

int transmit_AddBox(TransmitWriter &data, const Vec3 &low, const Vec3 &high, FaceSenses senses = FaceSenses::AsSurface);
// It stands upright on `foot`; its rims are circles without a vertex.
int transmit_AddCylinder(TransmitWriter &data, const Vec3 &foot, double radius, double height);
// A box from the origin to `size`, with round holes and slots along z through it.
struct TransmitHole {
  Vec3 centre;
  double radius = 0;
  Vec3 reach = {};  // of a slot: from its centre to its ends
};
int transmit_AddPlate(TransmitWriter &data, const Vec3 &size, const std::vector<TransmitHole> &holes);
// One face without loops.
int transmit_AddSphere(TransmitWriter &data, const Vec3 &centre, double radius);

// A sheet.
int transmit_AddTriangle(TransmitWriter &data, const std::array<Vec3, 3> &corners);

// Where an assembly has a part: at scale (rows x + translation).
struct TransmitPlace {
  int part = 0;
  Matrix3 rows;
  Vec3 translation;
  double scale = 1;
  bool isPlain = false;  // has no transform
};

int transmit_AddAssembly(TransmitWriter &data, const std::vector<TransmitPlace> &places);
// Makes it a partition, or a list, of these, which is then the data's root.
int transmit_AddPartition(TransmitWriter &data, const std::vector<int> &bodies);
int transmit_AddPartList(TransmitWriter &data, const std::vector<int> &parts);
