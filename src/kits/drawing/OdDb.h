// The drawing kit: DXF and DWG files as layers, blocks and entities, with no more than the import asks for. Both
// readers (dxf/, dwg/) fill these same records.
//
// Lengths are the drawing's own, angles are radians. Names are code page 1252, the texts of entities UTF-8. What has a
// `normal` lies in the plane of that (see Placement.h); all else is in the coordinates of its block.
#pragma once

#include <array>
#include <deque>
#include <optional>
#include <stdexcept>
#include <string>
#include <variant>
#include <vector>

#include "cfiles/base/color.h"
#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/geometry/vec3.h"

// Why a drawing can't be read, in words for the user.
struct OdError : std::runtime_error {
  explicit OdError(const std::string &text, Status why = Status::LoadFailed) : runtime_error(text), status(why) {}
  Status status;
};

struct OdDbLine {
  Vec3 start, end;
};

struct OdDbPoint {
  Vec3 position;
};

struct OdDbCircle {
  Vec3 centre;
  double radius = 0;
  Vec3 normal = kAxisZ;
};

struct OdDbArc {
  OdDbCircle circle;
  double startAngle = 0, endAngle = 0;
};

// The normal of an ellipse only tells which way round it runs.
struct OdDbEllipse {
  Vec3 centre, majorAxis, normal = kAxisZ;
  double ratio = 1, startParameter = 0, endParameter = 0;
};

// A spline, by its control points or else by its fit points. Helices come as splines too.
struct OdDbSpline {
  enum class Spacing { Chords = 0, RootsOfChords = 1, Even = 2 };

  int degree = 3;
  bool closed = false;
  std::vector<double> knots, weights;  // without weights all are 1
  std::vector<Vec3> controlPoints, fitPoints;
  Vec3 startTangent, endTangent;  // zero: the curve does not bend there
  Spacing spacing = Spacing::Chords;
};

struct OdVertex2d {
  double x = 0, y = 0;
  double bulge = 0;  // of the segment that begins here: the tangent of a quarter of its sweep
};

// The light one. The vertices of a smoothed polyline's frame are left out, in all three kinds.
struct OdDbPolyline {
  std::vector<OdVertex2d> vertices;
  bool closed = false;
  double elevation = 0;
  Vec3 normal = kAxisZ;
};
struct OdDb2dPolyline : OdDbPolyline {};

struct OdDb3dPolyline {
  std::vector<Vec3> vertices;
  bool closed = false;
};

// A face has the numbers of its vertices as stored: from 1, negative before an unseen edge, 0 for none.
struct OdDbPolyFaceMesh {
  std::vector<Vec3> vertices;
  std::vector<std::array<int, 4>> faces;
};

struct OdDbPolygonMesh {
  int rows = 0, columns = 0;
  bool closedInM = false, closedInN = false;
  std::vector<Vec3> vertices;  // row after row; their number is not checked
};

struct OdDbFace {
  std::array<Vec3, 4> corners;
};

struct OdDbBlockReference {
  int block = -1;  // in OdDbDatabase::blocks; -1 when the drawing lacks it
  Vec3 position, scale{1, 1, 1}, normal = kAxisZ;
  double rotation = 0;
  int columns = 1, rows = 1;
  double columnSpacing = 0, rowSpacing = 0;
};

struct OdTextStyle {
  std::string fontFile;
  bool backwards = false;
};

// An attribute and its definition are too. The position is on the base line.
struct OdDbText {
  std::string text;
  OdTextStyle style;
  Vec3 position, normal = kAxisZ;
  double height = 0, rotation = 0;
  double shareBefore = 0;  // of its width, before the position: a half when it is centred, 1 when right-aligned
};
struct RText : OdDbText {};

// Location and direction are in the coordinates of the block. The text has its format codes.
struct OdDbMText {
  std::string text;
  OdTextStyle style;
  Vec3 location, direction = kAxisX, normal = kAxisZ;
  double height = 0, referenceWidth = 0, actualWidth = 0, actualHeight = 0, spacingFactor = 1;
  int attachment = 1, drawingDirection = 1;
};

// An entity that is seen; invisible ones are left out.
struct OdDbEntity {
  // The first is any other class: a hatch, a dimension, a solid.
  using Shape = std::variant<std::monostate, OdDbLine, OdDbPoint, OdDbCircle, OdDbArc, OdDbEllipse, OdDbSpline,
                             OdDbPolyline, OdDb2dPolyline, OdDb3dPolyline, OdDbPolyFaceMesh, OdDbPolygonMesh, OdDbFace,
                             OdDbBlockReference, OdDbText, RText, OdDbMText>;

  Shape shape;
  RgbColor color{0, 0, 0};  // black when it is by layer or by block
  std::string layer = "0";
};

struct OdDbLayerTableRecord {
  std::string name;
  RgbColor color{0, 0, 0};
};

struct OdDbBlockTableRecord {
  Vec3 basePoint;
  std::deque<OdDbEntity> entities;
};

// The unit of a drawing in neither millimetres nor inches.
struct OdUnit {
  std::string_view name;  // in English; empty for all others
  double scale = 1;       // to millimetres or inches
};

struct OdDbDatabase {
  std::optional<bool> metric;  // none: the drawing names no unit
  OdUnit unit;
  std::vector<OdDbLayerTableRecord> layers;
  OdDbBlockTableRecord modelSpace;
  std::deque<OdDbBlockTableRecord> blocks;  // they may refer to each other in a ring
  bool showsOnLayout = false;               // what is not read; a DWG tells it only of an empty model space
};

// DXF of releases 12 to 2018, text or binary, and DWG of 13 to 2018, whatever the file is called. All its numbers are
// finite. Throws OdError: also on cancel, with Aborted.
OdDbDatabase OdDb_Read(InputFile &file);
