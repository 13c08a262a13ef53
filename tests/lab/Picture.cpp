/*
 * Gathers paths and marks in the part's coordinates and turns them into SVG when saved. Curves and
 * marks widen a common box as they are added, and Save makes a Page from it, which fixes scale and
 * origin for everything. So nothing can be put into pixels before the last shape is known.
 */
#include "lab/Picture.h"

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/text/text.h"
#include "cfiles/trace/TraceElement.h"

namespace {

// Pixels.
constexpr double kLongerSide = 1000, kMargin = 30, kCaptionHeight = 20, kLeastWidth = 400;
constexpr double kStartRadius = 6, kJointRadius = 2, kEndRadius = 3.5, kArrowRadius = 5;
constexpr double kRoomPerMarkRadius = 4;

constexpr int kChordsOfSlopingArc = 64;

// Without the noise of rounding, and never -0.
double Shown(double coordinate) { return bs_RoundToDecimals(coordinate, 6) + 0.0; }

}  // namespace

// Colours repeat after seven. The cast keeps negative numbers inside the table: -1 becomes
// 4294967295, which leaves 3.
const char *picture_Colour(int number) {
  constexpr const char *kColours[] = {"#0072b2", "#d55e00", "#009e73", "#cc79a7", "#e69f00", "#56b4e9", "#000000"};
  return kColours[static_cast<unsigned>(number) % std::size(kColours)];
}

// Turns the part's coordinates into pixels, whose y runs downwards, and shapes into SVG.
class SvgPicture::Page {
 public:
  explicit Page(const BoundingBox &drawn) : box(bbox_IsValid(drawn) ? drawn : BoundingBox{{}, {}}) {
    const double extent = std::max(bbox_Size(box).x, bbox_Size(box).y);
    // The longer side gets 1000 pixels: 200 x 50 has a scale of 5. A single point has no extent to
    // divide by and takes 1.
    scale = extent > kPointTolerance ? kLongerSide / extent : 1;
  }

  std::string Head() const {
    // The least width leaves room for the caption beside a narrow part: one 10 wide and 1000 high
    // would get just 70 pixels.
    const double width = std::max(bbox_Size(box).x * scale + 2 * kMargin, kLeastWidth);
    const double height = bbox_Size(box).y * scale + 2 * kMargin + kCaptionHeight;
    return text_Format(
        "<svg xmlns='http://www.w3.org/2000/svg' width='%.0f' height='%.0f' fill='none' stroke-linejoin='round'>\n"
        "<rect width='100%%' height='100%%' fill='white'/>\n"
        "<text x='%.0f' y='%.0f' font-family='sans-serif' font-size='13' fill='gray'>x %g to %g, y %g to %g</text>\n",
        width, height, kMargin, height - kCaptionHeight / 2, Shown(box.min.x), Shown(box.max.x), Shown(box.min.y),
        Shown(box.max.y));
  }

  std::string Svg(const Path &path) const {
    std::string data = "M" + Place(path.start);
    for (const Step &step : path.steps) {
      const double radius = step.radius * scale;
      // The second 0 asks for the shorter of two arcs, which is right because Curve cuts arcs into
      // short pieces. Clockwise needs no turning, as Pixel keeps y upwards on the screen.
      data += radius > 0 ? text_Format("\nA%.3f %.3f 0 0 %d ", radius, radius, step.clockwise) : "\nL";
      data += Place(step.to);
    }
    return text_Format("<path stroke='%s' stroke-width='%g'%s d='", path.pen.colour.c_str(), path.pen.width,
                       path.pen.dashed ? " stroke-dasharray='6 4'" : "") +
           data + "'/>\n";
  }

  std::string Svg(const Mark &mark) const {
    // The room is in the part's units and the radius in pixels. At a scale of 5 an arrow of radius
    // 5 needs a curve at least 4 long.
    if (mark.room < kRoomPerMarkRadius * mark.radius / scale) return "";
    const char *colour = mark.pen.colour.c_str();
    if (mark.shape == Mark::Shape::Arrow) {
      // Divided by the scale because Place multiplies by it again. A radius of 5 gives an arrow 10
      // pixels long and 8 wide.
      const Vec3 ahead = mark.direction * (mark.radius / scale), aside = 0.8 * LeftOf(ahead), back = mark.point - ahead;
      return text_Format("<polygon fill='%s' points='%s %s %s'/>\n", colour, Place(mark.point + ahead).c_str(),
                         Place(back + aside).c_str(), Place(back - aside).c_str());
    }
    const Vec3 pixel = Pixel(mark.point);
    return text_Format("<circle %s='%s' cx='%.3f' cy='%.3f' r='%g'/>\n",
                       mark.shape == Mark::Shape::Dot ? "fill" : "stroke", colour, pixel.x, pixel.y, mark.radius);
  }

 private:
  Vec3 Pixel(const Vec3 &p) const { return {kMargin + (p.x - box.min.x) * scale, kMargin + (box.max.y - p.y) * scale}; }
  std::string Place(const Vec3 &p) const { return text_Fixed(Pixel(p).x, 3) + "," + text_Fixed(Pixel(p).y, 3); }

  BoundingBox box;
  double scale;
};

SvgPicture::Path &SvgPicture::PathFrom(const Vec3 &start, const SvgPen &pen) {
  // Goes on with the last path just when pen and point are exactly the same. Looking at the last
  // step is possible because Curve adds at least one to a path.
  const bool goesOn = !paths.empty() && paths.back().pen == pen && paths.back().steps.back().to == start;
  return goesOn ? paths.back() : paths.emplace_back(Path{pen, start});
}

void SvgPicture::Curve(const FittedCurve &curve, const SvgPen &pen) {
  box = bbox_Union(box, curve.Box());
  // SVG finds the centre from the ends of an arc, which is exact only for a short one.
  const bool levelArc = !curve.straight && LengthXY(curve.frame.axes.z) < kPointTolerance;
  // Keeps the sweep of a piece below 2: a full circle of 6.28 gives 1 + 3 = 4 pieces of 1.57. A
  // sloping arc isn't a circle from above and becomes chords, whose radius of 0 makes Svg draw
  // lines.
  const int count = curve.straight ? 1 : levelArc ? 1 + static_cast<int>(curve.Sweep() / 2) : kChordsOfSlopingArc;
  Path &path = PathFrom(curve.start, pen);
  for (int i = 1; i <= count; ++i) {
    path.steps.push_back({curve.PointAt(static_cast<double>(i) / count), levelArc ? curve.arc.radius : 0,
                          cvArc_IsNormalDown(curve.frame)});
  }
}

void SvgPicture::Add(const Mark &mark) {
  // The box takes in the point without the mark's radius; the margin has room for that.
  bbox_AddPoint(box, mark.point);
  marks.push_back(mark);
}

void SvgPicture::Dot(const Vec3 &point, double radius, const SvgPen &pen) {
  Add({Mark::Shape::Dot, pen, point, radius});
}

void SvgPicture::Circle(const Vec3 &point, double radius, const SvgPen &pen) {
  Add({Mark::Shape::Circle, pen, point, radius});
}

void SvgPicture::Arrow(const FittedCurve &curve, const SvgPen &pen) {
  const CurvePoint middle = curve.Evaluate(0.5);
  Add({Mark::Shape::Arrow, pen, middle.point, kArrowRadius, UnitOrZero(InXY(middle.tangent)), curve.Length()});
}

void SvgPicture::Draw(const Trace &trace, const SvgPen &pen) {
  if (trace.empty()) return;
  for (const TraceElement &element : trace_Elements(trace)) {
    const FittedCurve curve = trace_FitElement(element);
    Curve(curve, pen);
    Arrow(curve, pen);
    // The last mark must still be the arrow here, so this stays between Arrow and the dot of the
    // joint.
    if (element.index == 0) marks.back().room = DBL_MAX;  // so that a trace of short elements has a direction too
    Add({.shape = Mark::Shape::Dot, .pen = pen, .point = curve.end, .radius = kJointRadius, .room = curve.Length()});
  }
  Circle(trace_FirstPosition(trace), kStartRadius, pen);
  Dot(trace_LastPosition(trace), kEndRadius, pen);
}

Status SvgPicture::Save(const std::string &path) const {
  OutputFile file;
  QX_TRY(file.Open(path));
  const Page page(box);
  file.Write(page.Head());
  for (const Path &drawn : paths) file.Write(page.Svg(drawn));
  // Marks follow the paths because SVG paints later shapes over earlier ones.
  for (const Mark &mark : marks) file.Write(page.Svg(mark));
  file.Write("</svg>\n");
  return file.Commit();
}
