// Rectangles along the axes of the construction plane, with square or round corners.
#include "cfiles/curves/cv.h"
#include "command/cad/DrawingCommand.h"

namespace {

class CR_RectangleCmd : public DrawingCommand {
  void Begin() override { SetSteps({PointStep(kFirstCorner), PointStep(kSecondCorner)}); }
  // Counter-clockwise, so that a new profile goes round its outside; from the first corner, where the tool enters.
  Status Build(Points p, TraceList &curves) const override {
    QX_TRY(AddRectangle(p[0], p[1], curves));
    const Vec3 diagonal = InPlane(p[1]) - InPlane(p[0]);
    if (diagonal.x * diagonal.y < 0) ring_Reverse(*bslist_GetLast(curves)->trace);
    return Status::Ok;
  }
};

// Counter-clockwise from the least x and y.
struct Corners {
  Corners(const Vec3 &a, const Vec3 &b) {
    bbox_AddPoint(box, a);
    bbox_AddPoint(box, b);
  }
  double MostRadius() const { return std::min(bbox_Size(box).x, bbox_Size(box).y) / 2; }
  Vec3 At(int i) const {
    const bool right = i == 1 || i == 2, upper = i >= 2;
    return {right ? box.max.x : box.min.x, upper ? box.max.y : box.min.y, 0};
  }

  BoundingBox box;
};

// The radius of the rectangle's corner arcs when one of them runs through the point. 0 for a point outside.
double RadiusThrough(const Vec3 &point, const Corners &corners) {
  if (!bbox_ContainsPoint2D(point, corners.box)) return 0;
  const double most = corners.MostRadius();
  const Vec3 low = point - corners.box.min, high = corners.box.max - point;
  const double a = std::min(low.x, high.x), b = std::min(low.y, high.y);
  return std::min(a + b + std::sqrt(2 * a * b), most);
}

class CR_RoundedRectangleCmd : public DrawingCommand {
  void Begin() override {
    SetSteps({PointStep(kFirstCorner), PointStep(kSecondCorner),
              PointOrValueStep({62377, "Enter radius or point for rounded corner to pass through"}, "::[R=", radius)});
  }

  double RadiusOf(Points p) const {
    return p.size() > 2 ? RadiusThrough(InPlane(p[2]), Corners(InPlane(p[0]), InPlane(p[1]))) : radius;
  }

  Status BuildWith(double cornerRadius, Points p, TraceList &curves) const {
    const Corners c(InPlane(p[0]), InPlane(p[1]));
    Owned<TraceListNode> node = trace_MakeRoundedRectangle(c.At(0), c.At(1), c.At(2), c.At(3), cornerRadius);
    trace_TransformByFrame(FrameMapping::ToWorld, DrawnOn(), *node->trace);
    return Add(std::move(node), curves);
  }
  Status Build(Points p, TraceList &curves) const override { return BuildWith(RadiusOf(p), p, curves); }

  void DrawFeedback(Points given, TempDrawable &band) override {
    TraceList plain;
    if (given.size() != 2 || BuildWith(0, given, plain) != Status::Ok) return DrawingCommand::DrawFeedback(given, band);
    Show(plain, band);
  }

  bool Execute() override {
    radius = RadiusOf(points);
    return DrawingCommand::Execute();
  }

  double &radius = Remembered<CR_RoundedRectangleCmd>(ByUnit(0.25, 5));
};

const Command kCommands[] = {
    DeclareShowing<CR_RectangleCmd>({.id = 33097, .name = "Rectangle", .prompt = "Create rectangle"}),
    DeclareShowing<CR_RoundedRectangleCmd>(
        {.id = 33132, .name = "Rounded Rectangle", .prompt = "Create rounded rectangle"})};

}  // namespace
