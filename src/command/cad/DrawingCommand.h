// DrawingCommand: a command that draws curves from points and values. It is its steps and one function, which makes the
// curves and also their preview:
//
//   class CR_LineSegmentCmd : public DrawingCommand {
//     void Begin() override { SetSteps({PointStep(kFirstPoint), PointStep(kSecondPoint)}); }
//     Status Build(Points p, TraceList &curves) const override { return Add(trace_MakePolyline(p), curves); }
//   };
//   const Command kLine = DeclareShowing<CR_LineSegmentCmd>({.id = 33123, .name = "Line", .prompt = "Draw a line"});
//
// A value that the user may type in place of a point is Remembered, so that the next run offers it again;
// arcs/circles.cpp has the model. Here is what all subfolders share; each holds a tab of the CAD tools bar.
// What changes or replaces curves is a CurveEditCommand. Both may work from curves that the user picks (CadCommand.h).
#pragma once

#include "cfiles/trace/TraceMake.h"
#include "command/cad/CadCommand.h"

inline constexpr UserText kFirstPoint{62345, "Pick first point or enter coordinates x,y and z"};
inline constexpr UserText kSecondPoint{62346, "Pick second point or enter coordinates x, y and z"};
inline constexpr UserText kThirdPoint{62347, "Pick third point or enter coordinates x,y and z"};
inline constexpr UserText kFirstCorner{62364, "Pick first corner point or enter coordinates x,y and z"};
inline constexpr UserText kSecondCorner{62363, "Pick second corner point or enter coordinates x,y and z"};
inline constexpr UserText kAnyPoint{62358, "Pick point or enter coordinates x,y and z"};
inline constexpr UserText kCenterPoint{62352, "Pick center point or enter coordinates x,y and z"};

// More in one run are taken for a slip of the finger.
inline constexpr int kMostNewCurves = 100'000;

// The colours of several solutions, and of the one that a click takes.
inline constexpr RgbColor kCandidateColor{250, 250, 10}, kChosenCandidateColor{10, 250, 10};

class DrawingCommand : public CadCommand {
 protected:
  // The curves that the points make. Up to the last step's, of which the mouse may be giving the last one; fewer where
  // the user kept or typed a value in place of a point. Ok without a curve has the last step asked again.
  virtual Status Build(Points given, TraceList &curves) const = 0;
  // In the last step what Build gives, before that a line through the points.
  void DrawFeedback(Points given, TempDrawable &band) override;
  bool Execute() override;

  // The construction plane; but a first point that was typed with its height has what is drawn lie at that height.
  CoordFrame DrawnOn() const;

  // Moved along the plane's normal.
  Vec3 OnPlane(const Vec3 &point) const;
  // From and into the plane's own coordinates.
  Vec3 InPlane(const Vec3 &point) const { return InXY(ToLocal(Plane(), point)); }
  Vec3 FromPlane(const Vec3 &point) const { return ToWorld(DrawnOn(), point); }

  double ByUnit(double inches, double millimetres) const { return part.IsMetric() ? millimetres : inches; }

  // A null trace adds nothing.
  static Status Add(Owned<Trace> trace, TraceList &curves);
  static Status Add(Owned<TraceListNode> node, TraceList &curves);
  // Parallel to the construction plane. One without a radius adds nothing: nobody would see it, but it could be
  // drilled.
  Status AddCircle(const Vec3 &centre, double radius, TraceList &curves) const;
  // From one corner along the construction plane's X axis, on that plane.
  Status AddRectangle(const Vec3 &corner, const Vec3 &opposite, TraceList &curves) const;

  void Show(const TraceList &curves, TempDrawable &band) const;
};
