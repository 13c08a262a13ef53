// A grid of points or circles, along the axes of the construction plane or turned from them.
#include "cfiles/base/text/text.h"
#include "command/cad/points/PointItems.h"

namespace {

struct GridPattern {
  int columns = 4, rows = 4;
  PointItems items;
  double angle = 0;  // of the rows from the plane's X axis, in degrees
  double spacingX = 0.5, spacingY = 0.5;
};

class CR_PointGridCmd : public PatternCommand {
  void Begin() override {
    // TakeCounts accepts 0, so an earlier run may have left it in the pattern; the defaults then
    // replace all the settings, spacing and angle included.
    if (pattern.columns == 0) pattern = {};
    const UserText ofPoints{62525, "Enter number of points in U and V"};
    const UserText ofCircles{62551, "Enter number of CIRCLES along X and Y directions"};
    CommandInputStep spacing =
        PointStep({62527, "Pick second corner point of spacing Or enter spacing values"}, {62348, "Invalid point"});
    spacing.inputMode = InputMode::MoreNumbers;
    spacing.values = {[this] { return ShowSpacing(); }, [this](auto typed) { return TakeSpacing(typed); }};
    SetSteps({ValuesStep(pattern.items.circles ? ofCircles : ofPoints,
                         {[this] { return ShowCounts(); }, [this](auto typed) { return TakeCounts(typed); }}),
              ValueStep({62554, "Enter angle of first row (w.r.t. X axis)"}, ":: [A=", pattern.angle),
              PointStep({62578, "Pick first corner point of spacing"}), spacing});
  }

  std::string ShowCounts() const {
    return ":: U=" + std::to_string(pattern.columns) + ", V=" + std::to_string(pattern.rows) +
           ", [R=" + text_Fixed(pattern.items.circles ? pattern.items.radius : 0) + ']';
  }
  bool TakeCounts(std::span<const double> typed) {
    if (typed.size() < 2) return false;
    const std::optional<int> columns = CountOf(typed[0]), rows = CountOf(typed[1]);
    // Multiplies in double because the product of two ints could overflow. There is no lower
    // limit: a count of 0 or less is stored, and Execute then ends the command without making
    // anything.
    if (!columns || !rows || double(*columns) * *rows > kMostNewCurves) return false;
    pattern.columns = *columns;
    pattern.rows = *rows;
    pattern.items.TakeRadius(typed.size() > 2 ? std::optional(typed[2]) : std::nullopt);
    return true;
  }

  std::string ShowSpacing() const {
    const auto named = [](const UserText &name, double value) { return appsup_Text(name) + " = " + text_Fixed(value); };
    return " [" + named({62613, "X Spacing"}, pattern.spacingX) + ", " + named({62614, "Y Spacing"}, pattern.spacingY) +
           ']';
  }
  bool TakeSpacing(std::span<const double> typed) {
    // Exactly two numbers are needed; with any other number of them the old spacing stays.
    if (typed.size() != 2) return false;
    pattern.spacingX = typed[0];
    pattern.spacingY = typed[1];
    return true;
  }

  // The plane's axes, turned by the angle of the rows.
  Matrix3 Axes() const {
    // Turns X and Y about the plane's Z. At 90 degrees the rows run along the plane's Y and the
    // columns along its negative X, so the axes stay square and keep their handedness.
    const Matrix3 &plane = Plane().axes;
    const double angle = pattern.angle * kRadiansPerDegree, cosine = std::cos(angle), sine = std::sin(angle);
    return {plane.x * cosine + plane.y * sine, plane.y * cosine - plane.x * sine, plane.z};
  }

  // A second point exists only if the spacing was picked; typed values stay otherwise. The signs
  // are kept: at angle 0, a second corner 2 to the right and 1 below gives spacings of 2 and -1,
  // and the grid grows down to the right.
  void TakeCorners() {
    if (points.size() < 2) return;
    const Vec3 way = ToLocal(Axes(), points[1] - points[0]);
    pattern.spacingX = way.x;
    pattern.spacingY = way.y;
  }

  // The first corner is the first item itself. Four columns at a spacing of 0.5 lie at 0, 0.5, 1
  // and 1.5 along the rows.
  Status Build(Points p, TraceList &curves) const override {
    const Matrix3 axes = Axes();
    for (int i = 0; i < pattern.columns; ++i) {
      for (int j = 0; j < pattern.rows; ++j) {
        const Vec3 place = p[0] + axes.x * (i * pattern.spacingX) + axes.y * (j * pattern.spacingY);
        QX_TRY(AddItem(pattern.items, place, curves));
      }
    }
    return Status::Ok;
  }

  // Shows one cell of the grid.
  void DrawFeedback(Points given, TempDrawable &band) override {
    if (given.size() < 2) return band.Add(given);
    const Matrix3 axes = Axes();
    // Measures the cell from the given points, because the pattern takes the picked spacing only
    // in Execute. The first corner is repeated at the end to close the outline.
    const Vec3 way = ToLocal(axes, given[1] - given[0]), along = axes.x * way.x, across = axes.y * way.y;
    band.Add({{given[0], given[0] + along, given[0] + along + across, given[0] + across, given[0]}});
  }

  bool Execute() override {
    // Has to come before the base class runs Build, which reads the spacing from the pattern and
    // not from the second corner.
    TakeCorners();
    return pattern.columns <= 0 || pattern.rows <= 0 || DrawingCommand::Execute();
  }

  GridPattern &pattern = Remembered<CR_PointGridCmd>(GridPattern());
};

const Command kPointGrid =
    Declare<CR_PointGridCmd>({.id = 33126, .name = "Point Grid", .prompt = "Create a grid of points"});

}  // namespace
