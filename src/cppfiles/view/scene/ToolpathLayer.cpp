/*
 * Adds one pass with the toolpaths of the selected operations or, while there is a stepper, its
 * toolpath up to the current record. The engine draws through the host table, Record gathers those
 * calls into a shape, and the batch is kept under a fingerprint. Each AddTo carries over the
 * batches that it uses again, and the others go when `former` leaves its scope; while toolpaths
 * are hidden, all stay.
 */
#include "CmdTargets/part/PartModel.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/toolpath/clsdisplay.h"
#include "cppfiles/view/front/palette.h"
#include "cppfiles/view/scene/layers.h"

namespace {

// Filled by position, so the order must be that of ToolpathDisplayStyle's fields.
ToolpathDisplayStyle StyleOf(const Settings &s) {
  return {s.retractColor, s.cutColor,      s.arcColor,    s.engageColor,
          s.rapidColor,   s.approachColor, s.plungeColor, s.departColor};
}

double ToolpathWidth() {
  // Qt gives 0 for a variable that is unset or not a number, and that means a width of 1.
  const int thickness = qEnvironmentVariableIntValue("QRX_TOOLPATH_THICKNESS");
  return thickness == 0 ? 1 : display_LineWidthOfThickness(thickness);
}

// Collects what `draw` draws into a shape. An arc that can't be stroked ends the drawing without a message, because a
// repaint is no place for one.
Shape Record(RgbColor firstColor, const std::function<Status()> &draw) {
  Shape shape;
  RgbColor color = firstColor;
  const auto polyline = [&](std::span<const Vec3> points) {
    // front() needs a point, so the first polyline must not be empty.
    if (shape.vertices.empty()) shape.origin = points.front();
    shape.AddPolyline(points, color);
  };
  const HostDrawingGuard host;
  host->setColor = [&](RgbColor set) { color = set; };
  host->drawPolyline = polyline;
  host->drawColoredLine = [&](DisplayColor index, const Vec3 &from, const Vec3 &to) {
    color = PaletteColor(index);
    polyline({{from, to}});
  };
  static_cast<void>(draw());
  return shape;
}

std::uint64_t FingerprintOf(const ClsToolpath &toolpath, const ToolpathDisplayStyle &s, std::int64_t extent) {
  Fingerprint print;
  print.Add(reinterpret_cast<std::uintptr_t>(&toolpath), toolpath.id, toolpath.editCount, extent);
  // The raw bits, because casting each number to an integer would lose its fraction, and a small
  // move would go unnoticed.
  for (const auto bits : std::bit_cast<std::array<std::uint64_t, 12>>(toolpath.msys)) print.Add(bits);
  for (const RgbColor color : {s.retract, s.cut, s.arc, s.engage, s.transfer, s.approach, s.plunge, s.departure}) {
    print.Add(bs_RgbToColor(color));
  }
  return print.value;
}

}  // namespace

void ToolpathLayer::AddTo(FramePlan &plan, const PartModel &part) {
  if (part.settings.hideToolpath) return;
  const ToolpathDisplayStyle style = StyleOf(part.settings);
  decltype(kept) former = std::exchange(kept, {});
  DrawPass pass{.width = ToolpathWidth()};
  const auto add = [&](const ClsToolpath &toolpath, std::int64_t extent, const std::function<Status()> &draw) {
    const std::uint64_t key = FingerprintOf(toolpath, style, extent);
    kept.insert(former.extract(key));
    if (!kept[key]) kept[key] = std::make_unique<Batch>(Record(style.cut, draw));
    pass.items.push_back({kept[key].get()});
  };
  if (const ClStepper *stepper = part.simulation.GetStepper()) {
    const ClsRecord *last = stepper->sourceCursor;
    const auto draw = [&] { return cls_DrawToolpathUpTo(style, *stepper->source, last); };
    // `draw` dereferences the source only when `add` calls it, which is after this check.
    if (stepper->source && last) add(*stepper->source, reinterpret_cast<std::intptr_t>(last), draw);
  } else {
    for (const MopRecord *op : part.GetSelectedOperations()) {
      // The filter holds only while its operation is also the current one; otherwise all levels
      // show.
      int level = op == levelFilter.operation && op == part.GetCurrentOperation() ? levelFilter.index : kAllLevels;
      std::optional<double> height;
      const auto draw = [&] {
        return cls_DrawZLevel(cls_LevelAxis(*op, part.machine), style, *op->toolpath, level, height);
      };
      if (op->toolpath) add(*op->toolpath, level, draw);
    }
  }
  plan.passes.push_back(std::move(pass));
}
