// Solids of known volume: a random profile turned about an axis, all round or in part, somewhere in space. The surface
// of each piece and the curve of each ring is told in one of the ways in which data can tell them.
//
//   TurnedPart part(random);
//   kernel.files["part"] = data.Write({.root = part.AddTo(data)});
#pragma once

#include <string>
#include <vector>

#include "kits/transmit/TransmitBodies.h"

// A place of the profile: the distance from the axis, and the height.
struct ProfilePoint {
  double r = 0, z = 0;
};

struct ProfilePiece {
  ProfilePoint from, to;
  // Of an arc, which rises with its angle; a negative radius bulges inwards.
  ProfilePoint centre;
  double radius = 0;

  ProfilePoint At(double share) const;
  double AngleAt(const ProfilePoint &point) const;
};

class TurnedPart {
 public:
  explicit TurnedPart(Random &itsRandom);
  int AddTo(TransmitWriter &data);

  double Volume() const;
  double Area() const;
  const std::string &Story() const { return story; }  // how its surfaces and rings are told

 private:
  Vec3 Place(const ProfilePoint &point, double turn = 0) const;
  Vec3 Direction(const ProfilePoint &step, double turn = 0) const;

  int AddSurface(const ProfilePiece &piece, char &sense);
  int AddPlain(const ProfilePiece &piece, double larger, char &sense);
  int AddBall(const ProfilePiece &piece, char &sense);
  int AddSplineSurface(const ProfilePiece &piece);
  int AddProfileCurve(const ProfilePiece &piece, double turn);
  int AddRing(const ProfilePoint &point);
  int AddWholeRing(const ProfilePoint &point);
  int AddRingSpline(const ProfilePoint &point);
  bool IsWhole() const { return angle == kTwoPi; }
  void Tell(const std::string &word) { story += word + ' '; }

  Random &random;
  TransmitWriter *data = nullptr;
  CoordFrame frame;
  double angle = kTwoPi;
  std::vector<ProfilePiece> profile;  // from the axis, upwards, and back to it
  std::string story;
};
