#include <Geom_OffsetSurface.hxx>

#include "kits/psfacet/Surfaces.h"

namespace {

class OffsetSurface : public Surface {
 public:
  OffsetSurface(const Surface &from, double along) : base(from), distance(along) {}

  Foot FootOf(const gp_Pnt &point) const override { return Moved(base.FootOf(point)); }

  gp_Pnt At(double u, double v) const override { return Moved(base.FootOf(base.At(u, v))).place; }

  Carrier Under(const std::vector<gp_Pnt> &rim) const override {
    const auto [shape, isTurned] = base.Under(rim);
    const Handle(Geom_OffsetSurface) moved = new Geom_OffsetSurface(shape, isTurned ? -distance : distance);
    const Handle(Geom_Surface) plain = moved->Surface();
    return {plain.IsNull() ? moved : plain, isTurned};
  }

 private:
  Foot Moved(const Foot &foot) const { return {foot.place.Translated(foot.normal * distance), foot.normal}; }

  const Surface &base;
  double distance;  // along the base's natural normal
};

}  // namespace

std::unique_ptr<Surface> MakeOffsetSurface(const TransmitNode &node, Geometry &geometry) {
  const TransmitNode &base = LinkOf(node, XField::Surface);
  const double distance = LengthOf(node, XField::Offset);
  return std::make_unique<OffsetSurface>(geometry.SurfaceOf(base), base.Flag(XField::Sense) ? distance : -distance);
}
