// The machining-simulation kit: stocks, tools that cut them, and their triangles. This header has all its calls.
//
//   LiControlSet(LiControl::CellsAlong, 500);
//   const LiHandle stock = LiPrimitiveCreateBoxSolid(box), tool = LiPrimitiveCreateBallEndTool(50, 3);
//   Owned<LiSession> session = LiMachiningSessionCreate(LiSessionType::Voxel, stock);
//   if (LiSolidsAdd(*session, tool) == LiResult::Ok) LiRvToolSelect(*session, tool);
//   LiRvToolSetPosition(*session, from);
//   LiRvDoLinearCut(*session, to);
//
// Lengths are in the part's unit. The kit has one state for the process, and knows no OpenGL.
//
// Inside, calls/ serves this header; stock/ has the stock as a grid (start at NodeGrid.h), cut/ the tools and what they
// take (Carver.h), surface/ the triangles and the comparison (Surface.h).
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "cfiles/base/color.h"
#include "cfiles/base/containers/owned.h"
#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/geometry/bbox.h"

enum class [[nodiscard]] LiResult : std::int32_t{Ok = 0, Failed = 2, UnknownView = 0x40000012};

// The system.

// Forgets all settings.
LiResult LiInitialise();
// Everything is built in, so modules are only counted.
void LiModuleInstall(int module);
// After LiInitialise, and again after more modules.
LiResult LiStart();
LiResult LiEnd();

// For messages and the journal.
struct LiFile;
enum class LiFileMode { Read, Write };
// Null when it can't be opened. What was written is there once the last pointer has gone.
std::shared_ptr<LiFile> LiFileOpen(const std::string &path, LiFileMode mode);

// The module in the high 16 bits, the item in the low ones. The kit heeds those with a comment; all others are kept
// for LiControlGet and mean nothing to it.
enum class LiControl : std::int32_t {
  MessageFile = 0x01'0001,
  DebugLevel = 0x01'0004,
  JournalFile = 0x01'0005,  // a file that gets a line for each session and for the end,
  JournalOn = 0x01'0006,    // while this flag is set
  FreeList = 0x01'0009,
  Threads = 0x01'000A,  // an integer: how many work at the same time; unless it is set, one for each core
  DriverWidth = 0x1A'0009,
  DriverHeight = 0x1A'000A,
  DriverSwitch = 0x1A'0011,
  DriverWindow = 0x1A'0012,
  PolygonOption = 0x56'0010,
  PolygonResolution = 0x57'0002,
  VoxelSwitch = 0x59'0008,
  ExtractTolerance = 0x59'000D,  // a double: the visual tolerance of extracted solids
  ExtractMethod = 0x59'000E,
  VoxelOption = 0x59'0010,
  ShowComparison = 0x59'0013,  // a flag: a session that has a comparison is drawn in its bands
  CellsAlong = 0x59'0015,      // an integer: along the longer of x and y of a new stock; no side gets over 2000
  CompareTolerance = 0x59'001A,
  DrawingState = 0x74'0001,
  RepairOption = 0x78'0002,
};

using LiWindow = const void *;
using LiValue = std::variant<std::monostate, bool, int, double, LiWindow, std::shared_ptr<LiFile>>;

void LiControlSet(LiControl control, LiValue value);
LiValue LiControlGet(LiControl control);

// There are two drivers, which differ only in name: "lidrvnul", active at first, and "lidrvwin".
using LiTextHandler = void (*)(std::string_view text);
struct LiDriver {
  std::string_view name;
  LiTextHandler textHandler = nullptr;
};
// Null for another name.
LiDriver *LiDriverFind(std::string_view name);
void LiDriverSelect(LiDriver &driver);
LiDriver &LiDriverActive();

// Primitives: solids, tools and holders. One lives as long as a handle or a session has it.

struct LiPrimitive;
using LiHandle = std::shared_ptr<LiPrimitive>;

struct ClsRecord;

inline constexpr int kLiClashEvent = 451;
struct LiEvent {
  const LiPrimitive *first = nullptr, *second = nullptr;
  ClsRecord *record = nullptr;  // that came with the cut
};
void LiSetEventCallback(void (*callback)(int event, const LiEvent &record));

// Solids. Null for what is not finite or has no volume.

LiHandle LiPrimitiveCreateBoxSolid(const BoundingBox &box);
// Below heights that run row by row from corner to corner of the box.
LiHandle LiPrimitiveCreateSampledSolid(const BoundingBox &box, int columns, std::span<const float> heights);
// Begins a solid of triangles. It also serves as the solid without material into which an environment can be restored.
LiHandle LiPrimitiveCreateTriangleSolid();
void LiTriangleSolidAddFace(LiPrimitive &solid, const Vec3 &a, const Vec3 &b, const Vec3 &c);
// Failed without a face, or with one that is not finite.
LiResult LiTriangleSolidEnd(LiPrimitive &solid);

bool LiPrimitiveGetSolidClosure(const LiPrimitive &solid);
// Where its triangles leave it open, it is from now on solid below its top.
void LiSOSolidMakeConsistent(LiPrimitive &solid);
// Makes a stock of a triangle solid, which then has no triangles any more. Failed when it has no volume.
LiResult LiSOSolidStore(LiPrimitive &solid);

// The box of a stock; empty when nothing is left of it.
BoundingBox LiPrimitiveGetSolidBounds(LiPrimitive &solid);
// A copy of a stock as it is now.
LiHandle LiPrimitiveSolidExtract(LiPrimitive &solid);
void LiViSolidTranslate(LiPrimitive &solid, const Vec3 &vector);

// Tools and holders. Heights count from the tool's tip. Sizes that make no body are refused by LiSolidsAdd.

struct LiProfilePoint {
  double radius = 0, height = 0;
};

LiHandle LiPrimitiveCreateFlatEndTool(double length, double radius);
LiHandle LiPrimitiveCreateBallEndTool(double length, double radius);
LiHandle LiPrimitiveCreateBullNodeTool(double length, double radius, double cornerRadius);
// Rounder and faster as the same from a profile. The side leans out from the axis until it has the top radius.
struct LiTaper {
  double flatRadius = 0, cornerRadius = 0, angle = 0;
};
LiHandle LiPrimitiveCreateTaperedTool(double length, double topRadius, const LiTaper &taper);
// From the tip up. A hollow in the tip is taken for solid.
LiHandle LiPrimitiveCreateTool(std::span<const LiProfilePoint> profile);
LiHandle LiPrimitiveCreateToolHolder(std::span<const LiProfilePoint> profile);

// What a tool does to the stock.
// - Cuts: the tool takes all that it passes through.
// - Clashes: the tool takes only what lies deeper in it than a tenth of a cell or twice the general tolerance,
//   whichever is more. When it takes anything, that is a kLiClashEvent with the tool and the stock.
//
// Holders clash, but take nothing away: what a holder would take gets the holder's colour, and is an event when a move
// reaches it.
enum class LiInteraction { Cuts = 1, Clashes = 4 };
void LiPrimitiveSetInteractType(LiPrimitive &tool, LiInteraction interaction);
LiInteraction LiPrimitiveGetInteractType(const LiPrimitive &tool);
// While its axis turns, a tool's rim moves no farther than this in one step, and never more than a quarter cell.
void LiViSolidSetFacetTolerance(LiPrimitive &tool, double tolerance);

// Looks. Of all primitives only stocks are drawn.

enum class LiVisualProperty { Translucency = 2 };  // 0 to 100

void LiPrimitiveSetMaterial(LiPrimitive &primitive, RgbColor colour);
// What has been cut so far looks like the rest of the stock.
void LiPrimitiveClearCutMaterials(LiPrimitive &stock);
void LiPrimitiveSetCutMaterial(LiPrimitive &tool, RgbColor colour);
void LiPrimitiveSetClashMaterial(LiPrimitive &tool, RgbColor colour);
void LiPrimitiveSetVisualProperty(LiPrimitive &primitive, LiVisualProperty property, int value);
void LiViSolidSetVisibility(LiPrimitive &primitive, bool visible);
// How far its triangles may stray where flats are merged; never more than a twentieth of a cell.
void LiViSolidSetVisualTolerance(LiPrimitive &primitive, double tolerance);

// Sessions: a stock and the tool that cuts it. The two types are the same inside.

enum class LiSessionType { Polygonal = 1, Voxel = 2 };

struct LiSession;
void LiMachiningSessionDestroy(LiSession *&session);
template <>
struct FreeRecord<LiSession> {
  void operator()(LiSession *session) const { LiMachiningSessionDestroy(session); }
};

Owned<LiSession> LiMachiningSessionCreate(LiSessionType type, LiHandle stock);
LiSessionType LiMachiningSessionGetType(const LiSession &session);
// Lets a tool or holder work on the session's stock. Failed for anything else.
LiResult LiSolidsAdd(LiSession &session, const LiHandle &tool);

// Cuts are only noted, and made together: when there are many, or when anything else looks at the stock or changes it.
// The clash events come then, in the order of the cuts, each with the record of its cut. That may be gone by then; only
// the caller uses it.
void LiMachiningSessionFinishCuts(const LiSession &session);

// Three-axis cuts, with an upright tool.

void LiRvToolSelect(LiSession &session, LiHandle tool);
LiResult LiRvToolAttachHolder(LiPrimitive &tool, LiHandle holder);
void LiRvToolSetPosition(LiSession &session, const Vec3 &tip);
void LiRvDoLinearCut(LiSession &session, const Vec3 &tip, ClsRecord *record = nullptr);

// Cuts with any axis. One without length leaves the axis as it is.

void LiViToolSelect(LiSession &session, LiHandle tool);
LiResult LiViToolAttachHolder(LiPrimitive &tool, LiHandle holder);
void LiViToolSetPosition(LiPrimitive &tool, const Vec3 &tip);
void LiViToolSetAxis(LiPrimitive &tool, const Vec3 &axis);
void LiViToolDoLinearCut(LiPrimitive &tool, const Vec3 &tip, ClsRecord *record = nullptr);
void LiViToolDo5AxisLinearCut(LiPrimitive &tool, const Vec3 &tip, const Vec3 &axis, ClsRecord *record = nullptr);

// The comparison with a triangle solid, by distances that are negative inside it. Failed unless the limits rise and
// there is one colour more.
LiResult LiViDefineComparison(LiPrimitive &stock, const LiPrimitive &part, std::span<const double> limits,
                              std::span<const RgbColor> colours);
LiResult LiRvDefineComparison(LiSession &session, const LiPrimitive &part, std::span<const double> limits,
                              std::span<const RgbColor> colours);
void LiViEndComparison(LiPrimitive &stock);

// Drawing.

enum class LiViewCode : std::int32_t { None = 0, Polygonal = 0x58'0002, Comparison = 0x58'0005, Voxel = 0x59'0001 };

// Hands the stock of the newest session to display_DrawStock. Other codes than these three draw nothing.
void LiExecute(LiViewCode code);

// Files.

LiResult LiMWEnvironmentSaveToFile(const LiSession &session, OutputFile &file);
// The stock keeps its colour, and its place if it has been moved since. After a failure it is as it was.
LiResult LiMWEnvironmentRestoreFromFile(LiSession &session, InputFile &file);
// Binary.
LiResult LiMWUSolidSaveToSTLFile(LiPrimitive &solid, std::string_view title, OutputFile &file);
