/*
 * Turns fields of transmit nodes into OpenCASCADE values, throwing Unbuildable where a link or
 * number is missing or a length is too large.
 */
#include "kits/psfacet/Read.h"

namespace {

// Solid parts lie within 500 m of their origin; more is damage.
constexpr double kFarthest = 1e6;

// Takes millimetres, so it is called after scaling: 999 m passes as 999,000, but 1001 m throws.
// The negated test also stops NaN, which fails every comparison.
double Checked(double length) {
  if (!(std::abs(length) <= kFarthest)) throw Unbuildable("a length is out of range");
  return length;
}

}  // namespace

const TransmitNode &LinkOf(const TransmitNode &node, XField field, std::size_t item) {
  const TransmitNode *linked = node.Link(field, item);
  if (!linked) throw Unbuildable("a link is missing");
  return *linked;
}

double NumberOf(const TransmitNode &node, XField field, std::size_t item) {
  const double number = node.Number(field, item);
  if (!std::isfinite(number)) throw Unbuildable("a number is missing");
  return number;
}

double LengthOf(const TransmitNode &node, XField field, std::size_t item) {
  return Checked(node.Number(field, item) * kMillimetresPerMetre);
}

gp_Pnt PlaceOf(const TransmitNode &node, XField field, std::size_t item) {
  const Vec3 place = node.Vector(field, item) * kMillimetresPerMetre;
  return {Checked(place.x), Checked(place.y), Checked(place.z)};
}

gp_Dir DirectionOf(const TransmitNode &node, XField field) {
  const Vec3 direction = node.Vector(field);
  if (!IsFinite(direction)) throw Unbuildable("a direction is missing");
  return {direction.x, direction.y, direction.z};
}

// gp_Ax2 keeps A as it is and turns X square to it, so X needn't be exactly perpendicular.
gp_Ax2 FrameOf(const TransmitNode &node) {
  return {PlaceOf(node), DirectionOf(node, XField::A), DirectionOf(node, XField::X)};
}
