// A part with its operations as plain data: what it is now, not the way there. Two documents that stand for one
// blueprint must give one program.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "cfiles/machining/Machine.h"
#include "cfiles/mesh/shapes.h"
#include "cppfiles/document/LumDoc.h"

// As the user types them; nothing: the part's own. Round an axis they are the limits along it.
struct Heights {
  std::optional<double> top, bottom;
};

struct Task {
  MopType type{};
  int tool = 0;
  std::vector<int> curves = {};
  Heights heights = {};
  std::optional<double> clearance = {};  // absolute
  double feed = 100;
  Vec3 zero = {};
  std::optional<Vec3> placeOnStock = {};  // of the zero, in shares of the stock's size, when that was last changed
  double turn = 0;

  bool TurnsTheTable() const { return type == MopType::RotateTable || type == MopType::FourthAxisFinishing; }
};

struct Blueprint {
  UnitMode units = UnitMode::Millimetre;
  Soup surface;
  std::vector<std::vector<Vec3>> curves;  // polylines
  std::optional<BoundingBox> stock;
  std::vector<double> radii;  // of the tools, all ball mills
  MachineRecord machine{.kind = MachineKind::FourAxis, .primaryAxis = kAxisX, .secondaryAxis = kAxisY};
  ProgrammedPoint point = ProgrammedPoint::ToolTip;
  bool keepsArcs = false;
  std::vector<Task> tasks;

  // What the next operation begins with.
  Task next;
  std::map<MopType, Heights> nextHeights;

  // One length of the part; a power of two, so that moves by multiples of it are exact.
  double Unit() const { return units == UnitMode::Millimetre ? 1 : 1.0 / 32; }
  // Whether the heights of a task (or of one behind all) are those above a Set MCS.
  bool CountsFromZero(std::size_t task) const;
};

// In an empty document, without toolpaths. The last task is current.
void MakeFrom(const Blueprint &blueprint, CLumDoc &doc);

MopFeedsSpeeds FeedsOf(const Task &task);
// Chooses what a task begins with: tool, curves, feed and clearance.
void Choose(const Task &task, CLumDoc &doc);
// Behind the current operation, with what is chosen. Its heights are typed into the sheet, or left as that proposes
// them.
enum class Typed { Heights, Nothing };
void AddTask(const Task &task, Typed typed, CLumDoc &doc);
void EnterHeights(const Task &task, MopBlocks &blocks);

Owned<MGraphic> MakeCurve(const std::vector<Vec3> &points, const CLumDoc &doc);
