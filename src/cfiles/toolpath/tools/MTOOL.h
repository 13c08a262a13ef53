// The milling tool: its shape and dimensions, what follows from them, and its outline.
//
//   Owned<MillToolRecord> tool;
//   QX_TRY(MTOOL_Create({.diameter = 10, .cornerRadius = 2, .fluteLength = 20, .totalLength = 50}, tool));
//
// Flat, ball and bull-nose tools, straight or tapered, are one figure, seen here from the tip up: a flat of radius
// `radius - cornerRadius * taperCosine`, the corner up to `tangentHeight`, where the tool is `radius` wide, and the
// side up to `fluteLength`, where it is `topRadius` wide. The other shapes are known by their outline (MTOOLOutline.h).
// MTOOLShape.h answers questions on the shape and grows a tool by an allowance.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/toolpath/tools/CuttingTool.h"
#include "cfiles/trace/trace.h"

class InputFile;
class OutputFile;

// The numbers are stored in part files.
enum class MillToolShape : std::int32_t {
  Derive = -1,  // only as a request: whatever the dimensions make
  Flat = 1,
  Ball = 2,
  CornerRadius = 3,  // bull nose
  Unnamed4 = 4,      // never built, but old files may hold it; it has no outline
  TaperFlat = 5,
  TaperBall = 6,
  TaperCornerRadius = 7,
  Thread = 8,
  Face = 9,
  Dovetail = 10,
  Lollipop = 11,
  UserDefined = 12,
};

// All of a milling tool that is copied by assignment.
struct MillToolValues : CuttingTool {
  MillToolShape shape = MillToolShape::Derive;
  std::string profileFile;  // UserDefined: where the profile came from; UTF-8
  int profileEntry = 0;     // UserDefined: the tool dialog's choice among the profiles there; not stored
  bool inserts = false;
  double insertWidth = 0;

  double topRadius = 0;   // the largest that cuts
  double baseRadius = 0;  // the same as `radius`
  // These four are 0 without a taper.
  double cornerExtent = 0;   // the radius that the corner would reach as a whole quarter circle
  double tangentHeight = 0;  // where the corner meets the side
  double taperLength = 0;    // from there to the top of the flutes
  double taperTangent = 0;
  double taperCosine = 0;  // both are 0 in a general shape that has not been rebuilt
  double taperSine = 0;

  double offsetAllowance = 0;  // by how much MTOOL_CreateOffsetCopy has grown it
};

struct MillToolRecord;
void MTOOL_Free(MillToolRecord *&tool);

struct MillToolRecord : MillToolValues {
  static constexpr auto kFree = &MTOOL_Free;

  Owned<Trace> outline;       // of lines only; null in a copy
  Owned<Trace> exactOutline;  // with its arcs; UserDefined: the profile as it was drawn
};

// What a tool is made from.
struct MillToolSpec {
  std::string name;
  bool clockwise = true;
  double diameter = 0;  // of a tapered tool: where the corner meets the side
  double cornerRadius = 0;
  double fluteLength = 0;
  double totalLength = 0;
  double taperAngle = 0;
  bool inserts = false;
  double insertWidth = 0;
  // Any parametric shape means Derive; but TaperBall with half the diameter as its corner radius gets the ball that
  // fits.
  MillToolShape shape = MillToolShape::Derive;
  double shankDiameter = 0;
  double threadPitch = 0;
  const Trace *profile = nullptr;  // UserDefined; it is copied
};

// Flat, ball and bull nose, straight or tapered, and Derive.
bool MTOOL_IsParametricKind(MillToolShape shape);

// BadArgument for dimensions that make no tool: flutes as long as the whole, a corner, inserts or a lollipop's shank
// wider than the head. Also fails as MTOOL_BuildOutline does.
Status MTOOL_Create(const MillToolSpec &spec, Owned<MillToolRecord> &tool);
// Gives a tool new dimensions, a coarser outline and a new id, and keeps its other data. A failure changes nothing.
Status MTOOL_Rebuild(const MillToolSpec &spec, MillToolRecord &tool);
// What would make this tool again. The profile is borrowed from it.
MillToolSpec MTOOL_SpecOf(const MillToolRecord &tool);

// Sets cornerExtent, tangentHeight and taperLength from the dimensions and the taper's sine and cosine.
void MTOOL_DeriveCornerTerms(MillToolValues &tool);

// With a new id, and without `outline`.
Owned<MillToolRecord> MTOOL_Copy(const MillToolRecord &tool);

// Whether what was computed for one tool serves the other. Their lengths play no part.
bool MTOOL_Equal(const MillToolRecord &a, const MillToolRecord &b);

inline double MTOOL_LargestRadius(const MillToolRecord &tool) {
  return tool.taperAngle > 0 ? tool.topRadius : tool.radius;
}

// From the top of the flutes up. Without a typed width the shank is as wide as that.
inline double MTOOL_ShankRadius(const MillToolRecord &tool) {
  return tool.shankDiameter > 0 ? tool.shankDiameter / 2 : tool.topRadius;
}

// How far apart the tool is dropped along a move.
double MTOOL_ProjectionStep(const MillToolRecord &tool);

// Completes a tool of a part file before version 5: a shank as wide as the head, and no coolant. The id stays.
Status MTOOL_ResetShank(MillToolRecord &tool);

// The tool in a part file. It is written in the newest form; reading rebuilds it, and keeps the stored id.
Status MTOOL_Write(OutputFile &file, const MillToolRecord &tool);
Status MTOOL_Read(double version, InputFile &file, Owned<MillToolRecord> &tool);

// A count and that many tools.
using MillToolList = ElemArray<Owned<MillToolRecord>>;
Status MTOOL_ReadList(double version, InputFile &file, MillToolList &list);
inline void MTOOL_FreeList(MillToolList &list) { array_Free(list); }
