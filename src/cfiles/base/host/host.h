// The host table: all that the engine needs from the program above it.
//
// Engine code calls its own function (appsup_Beep), which forwards to the entry. Every entry does nothing until a
// program or a test fills it, so the engine links and runs without a window. An entry is never null.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "cfiles/base/color.h"
#include "cfiles/base/containers/owned.h"
#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/host/usermessage.h"
#include "cfiles/base/status.h"

enum class DisplayColor : int;
enum class StockColorClass : int;
class InputFile;
struct BoundingBox;
struct CutSimModel;
struct Geom;
struct StockRecord;
struct StockScene;
struct StockStateFile;

// A pixel of the 3D view: x to the right, y downwards.
struct WindowPoint {
  int x = 0, y = 0;
};

// The drawing calls of the 3D view; display.h says what each does.
struct HostDisplay {
  using Point = const Vec3 &;

  std::function<void(DisplayColor, Point)> drawTempPoint = [](DisplayColor, Point) {};
  std::function<void(DisplayColor, Point, Point)> drawTempLine = [](DisplayColor, Point, Point) {};
  std::function<void(DisplayColor, Point, Point, Point)> drawTempArc = [](DisplayColor, Point, Point, Point) {};
  std::function<void(DisplayColor, Point, Point, Point)> drawTempCircle = [](DisplayColor, Point, Point, Point) {};
  std::function<void(RgbColor)> setColor = [](RgbColor) {};
  std::function<double(double width)> setLineWidth = [](double) { return 1.0; };
  std::function<void(std::span<const Vec3>)> drawPolyline = [](std::span<const Vec3>) {};
  std::function<void(DisplayColor, Point, Point)> drawColoredLine = [](DisplayColor, Point, Point) {};
  std::function<void(StockColorClass)> setStockColorClass = [](StockColorClass) {};
  std::function<void(Point, Point, Point)> drawTriangleFlat = [](Point, Point, Point) {};
  using Draw = const std::function<void()> &;
  std::function<void(int slot, std::uint64_t fingerprint, Draw)> drawKept = [](int, std::uint64_t, Draw draw) {
    draw();
  };
  std::function<void(const StockScene &)> drawStock = [](const StockScene &) {};
  std::function<WindowPoint(Point)> worldToWindow = [](Point) { return WindowPoint{}; };
};

// What the stock needs of the cutting simulation; cfiles/contact/stock/CutSimModel.h says what each does.
struct HostSimulation {
  using Path = const std::string &;
  static constexpr auto kMissing = [](auto &&...) { return Status::SimulationFailed; };

  std::function<Status(const CutSimModel &, BoundingBox &)> getModelBox = kMissing;
  std::function<void(const Geom *part, StockRecord &, const Vec3 &)> translateModel = [](auto &&...) {};
  std::function<Status(StockStateFile &, StockRecord &)> restoreModel = kMissing;
  std::function<Status(double tolerance, const StockRecord &, Path)> exportStockStl = kMissing;
  std::function<Status(InputFile &, Owned<CutSimModel> &)> readModel = kMissing;
  // For what was exported: STLInterface_Read.
  std::function<Status(Path, Owned<Geom> &)> readStl = kMissing;
};

// progress.h says what each does.
struct HostProgress {
  std::function<void()> start = [] {};
  std::function<void()> end = [] {};
  std::function<void(int lower, int upper, int step)> setRange = [](int, int, int) {};
  std::function<void(std::string_view)> setText = [](std::string_view) {};
  std::function<void(int position)> setPos = [](int) {};
  std::function<void()> stepIt = [] {};
};

struct Host {
  // A modal box with the error icon, an OK button and the program's name. The id names the text in the string table
  // and is its help context.
  std::function<void(int messageId, std::string_view text)> showError = [](int, std::string_view) {};
  // These four are behind usermessage.h.
  std::function<Answer(const UserMessage &)> showMessage = [](const UserMessage &message) {
    return message.buttons == MessageButtons::Ok ? Answer::Ok : Answer::No;
  };
  std::function<std::string(int id, std::string_view english)> numberedText = [](int, std::string_view english) {
    return std::string(english);
  };
  std::function<void()> beginWaitCursor = [] {};
  std::function<void()> endWaitCursor = [] {};
  std::function<void()> beep = [] {};
  // Delivers the window messages that wait, then does the idle work.
  std::function<void()> pumpMessages = [] {};
  HostProgress progress;
  HostDisplay display;
  HostSimulation simulation;
};

Host &host_Table();
