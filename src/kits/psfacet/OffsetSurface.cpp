/*
 * Makes a surface at a fixed distance from another one, which it owns, by moving the base's feet
 * along their normals.
 */
#include <Geom_OffsetSurface.hxx>

#include "kits/psfacet/Surfaces.h"

namespace {

class OffsetSurface : public Surface {
 public:
  OffsetSurface(std::unique_ptr<Surface> from, double along) : base(std::move(from)), distance(along) {}

  Foot FootOf(const gp_Pnt &point) const override { return Moved(base->FootOf(point)); }

  Foot At(double u, double v) const override { return Moved(base->At(u, v)); }

  Carrier Under(const std::vector<gp_Pnt> &rim) const override {
    // A turned carrier has its normal against the base's natural one, so the distance changes its
    // sign: 2 becomes -2.
    const auto [shape, isTurned] = base->Under(rim);
    // The knots of a spline that goes on don't show that it is smooth, so that isn't checked.
    const Handle(Geom_OffsetSurface) moved = new Geom_OffsetSurface(shape, isTurned ? -distance : distance, true);
    // Null unless there is a simpler equal, as a cylinder of radius 7 for one of radius 5 moved
    // out by 2.
    const Handle(Geom_Surface) plain = moved->Surface();
    return {plain.IsNull() ? moved : plain, isTurned};
  }

  std::unique_ptr<Surface> LengthenedTo(const std::vector<gp_Pnt> &points, double within) const override {
    std::unique_ptr<Surface> longer = base->LengthenedTo(points, within);
    return longer ? std::make_unique<OffsetSurface>(std::move(longer), distance) : nullptr;
  }

 private:
  Foot Moved(const Foot &foot) const { return {foot.place.Translated(foot.normal * distance), foot.normal}; }

  std::unique_ptr<Surface> base;
  double distance;  // along the base's natural normal
};

}  // namespace

std::unique_ptr<Surface> MakeOffsetSurface(const TransmitNode &node, double offset, Geometry &geometry) {
  const TransmitNode &base = LinkOf(node, XField::Surface);
  const double distance = LengthOf(node, XField::Offset) * (base.Flag(XField::Sense) ? 1 : -1);
  // The base gets the sum: 3 here and 2 passed in make 5, while this surface moves feet by 3
  // alone.
  return std::make_unique<OffsetSurface>(geometry.MakeSurface(base, distance + offset), distance);
}
