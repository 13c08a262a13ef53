// SeenFaces: the faces that show at and near one pixel of the view.
//
//   const SeenFaces faces(camera, pixel, database.GetSurfaces().GetVisible());
//   if (const std::optional<Vec3> point = faces.FindPoint()) ...
#pragma once

#include <array>

#include "cfiles/curves/BoxIndex.h"
#include "objects/Picking.h"

class SeenFaces {
 public:
  SeenFaces(const CViewport &camera, WindowPoint pixel, const ObjectList &surfaces);

  // The point that shows at the pixel.
  std::optional<Vec3> FindPoint() const;
  // Whether a face covers the point, which must show within kHitPixels. The end of an edge isn't covered by the faces
  // that meet there.
  bool Cover(const Vec3 &point) const;

 private:
  using Corners = std::array<ScreenPoint, 3>;

  void Add(const Mesh &mesh, std::vector<BoundingBox> &boxes);
  // How far the foremost face there lies before the view plane; x and y count from the pixel.
  std::optional<double> DepthAt(double x, double y) const;

  const PixelRuler ruler;
  const Vec3 onViewPlane, towardsViewer;
  const double pixelLength;
  std::vector<Corners> faces;
  BoxIndex index;
};
