// A drawing seen from above, saved as SVG. It takes the part's coordinates and fits itself to what was drawn.
//
//   Picture picture;
//   picture.Draw(trace, {.colour = picture_Colour(level)});
//   picture.Line(from, to, {.colour = "red", .dashed = true});
//   lab_Check(picture.Save(path), path);
#pragma once

#include <string>
#include <vector>

#include "cfiles/curves/FittedCurve.h"
#include "cfiles/trace/trace.h"

struct SvgPen {
  std::string colour = "black";  // as SVG names it
  double width = 1.5;            // in pixels
  bool dashed = false;

  friend bool operator==(const SvgPen &, const SvgPen &) = default;
};

// Colours that are easy to tell apart; they repeat after a while.
const char *picture_Colour(int number);

class SvgPicture {
 public:
  void Line(const Vec3 &from, const Vec3 &to, const SvgPen &pen) { Curve(FittedCurve(from, to), pen); }
  // A level arc is drawn as an arc, a sloping one as short lines.
  void Curve(const FittedCurve &curve, const SvgPen &pen);

  // Marks; their size is in pixels.
  void Dot(const Vec3 &point, double radius, const SvgPen &pen);
  void Circle(const Vec3 &point, double radius, const SvgPen &pen);
  // In the middle of a curve, the way it runs. Left out where the curve comes out too short for it.
  void Arrow(const FittedCurve &curve, const SvgPen &pen);

  // With a circle at its start, a dot at the end of each element and arrows for its direction.
  void Draw(const Trace &trace, const SvgPen &pen);

  Status Save(const std::string &path) const;

 private:
  class Page;

  struct Step {
    Vec3 to;
    double radius = 0;  // 0: a line
    bool clockwise = false;
  };
  struct Path {
    SvgPen pen;
    Vec3 start;
    std::vector<Step> steps;
  };
  struct Mark {
    enum class Shape { Dot, Circle, Arrow } shape;
    SvgPen pen;
    Vec3 point;
    double radius = 0;
    Vec3 direction;
    double room = DBL_MAX;  // in the part's unit: the length of the curve that it belongs to
  };

  Path &PathFrom(const Vec3 &start, const SvgPen &pen);
  void Add(const Mark &mark);

  std::vector<Path> paths;
  std::vector<Mark> marks;
  BoundingBox box;
};
