// The stock: the raw material from which the part is cut.
//
//   Owned<StockRecord> stock;
//   QX_TRY(stock_Create(metric, StockKind::PartBox, part.box, margin, {}, {}, {}, {}, kStockWithoutFile, stock));
//
// A stock has a temporary file for the simulation's undo. It writes and deletes that file only when this program chose
// the path: the path that comes with a stock from a part file is just a text. StockArchive.h has that stored form.
#pragma once

#include <optional>
#include <string>

#include "cfiles/contact/stock/CutSimModel.h"
#include "cfiles/machining/StockStateFile.h"
#include "cfiles/mesh/geom.h"

// The numbers are stored in part files.
enum class StockKind : std::int32_t {
  Box = 1,
  PartBox = 2,
  ToolpathBox = 3,
  PartOffset = 4,  // the only one without a mesh
  Import = 5,      // also what a simulation has left
  Regions = 6,
  Cylinder = 7,
  PartCylinder = 8,
};

// The path of a stock that is made for one computation.
inline constexpr char kStockWithoutFile[] = "temp";

// The heights between which regions are extruded.
struct StockExtrusion {
  double height = 0, baseHeight = 0;
};

struct StockRecord;
// Deletes its files too.
void stock_Free(StockRecord *&stock);

struct StockRecord {
  static constexpr auto kFree = &stock_Free;

  StockKind kind{};
  bool metric = false;
  int gridQuality = 0;  // of the last height map
  BoundingBox box{{}, {}};
  Vec3 margin;  // what is still to be added to `box`, sideways and upwards; only a Box has one
  double offset = 0;
  Owned<Geom> mesh;
  StockExtrusion extrusion;
  Owned<CutSimModel> simulationModel;  // null until the simulation makes one
  ObjectId id = 0;
  bool current = false;  // the mesh tells what the stock is like, and not the simulation's model
  std::string file;
  bool ownsFile = false;
  Owned<StockStateFile> stateFile;        // the uncut stock
  StockStateFile *loadedState = nullptr;  // borrowed: the one that the model holds

  // The height map that the simulation cuts; null without a model, and for a model of the kit.
  HeightMap *SimulatedMap() const { return simulationModel ? simulationModel->heightMap.get() : nullptr; }
};

// Each kind takes what it needs:
// - Box, PartBox and ToolpathBox: `box` and `margin`
// - PartOffset: the part's box as `box`, and `offset`
// - Regions: `regions` and `extrusion`
// - all others: `mesh`
//
// BadArgument when that is missing or has no volume, but NullReference for missing regions. MoreThanOneLoop unless one
// region holds all the others.
Status stock_Create(bool metric, StockKind kind, const BoundingBox &box, const Vec3 &margin,
                    std::optional<double> offset, Owned<Geom> mesh, const TraceList *regions, StockExtrusion extrusion,
                    const std::string &path, Owned<StockRecord> &stock);

// Makes an Import stock, without a file, from what the simulation had left at `state`. It goes through an STL file at
// `path`, which stays. Afterwards the model holds the same state as before. BadArgument when `stock` has no state
// record.
Status stock_CreateFromSimulation(double tolerance, const std::string &path, StockRecord &stock, StockStateFile &state,
                                  Owned<StockRecord> &made);

// Gives the stock a temporary file of its own, as the document does after reading one. An earlier one is deleted.
void stock_SetFile(StockRecord &stock, const std::string &path);
// Deletes the file at `path`, unless it may not be written, or the stock names it but does not own it.
void stock_DeleteFile(const StockRecord &stock, const std::string &path);

// Boxes.

// The box of the mesh in a frame (null: the world); BadArgument without a mesh. A PartOffset has no mesh: its box is
// `partBox`, grown by the offset on all six sides, or the stock's own box if `partBox` is null.
Status stock_GetBox(const CoordFrame *frame, const BoundingBox *partBox, const StockRecord &stock, BoundingBox &box);
// The box of the mesh while that is current, else of the simulation's model; NullReference when there is none.
Status stock_GetCurrentBox(const StockRecord &stock, BoundingBox &box);

// Converts the stock to another unit. The caller must have the simulation's model made anew.
void stock_Scale(double factor, StockRecord &stock);

// Moving. stock_Move is the only one that moves the simulation's model too. It renews the id, as stock_Turn does.

void stock_Move(const Geom *part, StockRecord &stock, const Vec3 &vector);
void stock_MoveMesh(StockRecord &stock, const Vec3 &vector);
// Transforms the mesh. Its box, which includes the margin, becomes the box of the stock. Does nothing without a mesh.
void stock_TransformMesh(FrameMapping direction, StockRecord &stock, const CoordFrame &frame);
// Turns the stock together with the part, whose box is `partBox` afterwards. A box that no longer lies along the axes
// becomes an Import. The caller must have the simulation's model made anew.
void stock_Turn(FrameMapping direction, const CoordFrame &frame, const BoundingBox &partBox, StockRecord &stock);

// The height map for the simulation.

// The cell size for a quality of 1 to 10: from 500 to 2000 cells along the longer side.
double stock_ChooseGridStep(bool metric, int quality, const BoundingBox &box);

// Makes the height map, with cell flags. Only a PartOffset needs the part. A kind without a name gives a null map.
Status stock_BuildHeightMap(bool metric, int quality, Geom *part, StockRecord &stock, Owned<HeightMap> &map);

// Write and read the id, heights and flags of the model's map, without its sizes. A failure leaves map and file as they
// were.
// - BadArgument: there is no such map, or no file to read.
// - WriteFailed: also for a path that the stock names but does not own.
// - ReadFailed: also for a file of another size.
Status stock_WriteHeightMap(const StockRecord &stock, const std::string &path);
Status stock_ReadHeightMap(StockRecord &stock, const std::string &path);
