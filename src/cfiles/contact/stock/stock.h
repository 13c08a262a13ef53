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

  // Null without a model, and for one of the kit.
  HeightMap *SimulatedMap() const { return simulationModel ? simulationModel->heightMap.get() : nullptr; }
};

// Each kind takes what it needs: the three boxes `box` and `margin`; PartOffset the part's box and `offset`; Regions
// `regions` and `extrusion`; the others `mesh`. BadArgument when that is missing or has no volume, but NullReference
// for missing regions; MoreThanOneLoop unless one region holds all the others.
Status stock_Create(bool metric, StockKind kind, const BoundingBox &box, const Vec3 &margin,
                    std::optional<double> offset, Owned<Geom> mesh, const TraceList *regions, StockExtrusion extrusion,
                    const std::string &path, Owned<StockRecord> &stock);

// An Import stock without a file, of what the simulation had left at `state`. It goes through an STL file at `path`,
// which stays. Afterwards the model holds the state that it held before. BadArgument without a state record.
Status stock_CreateFromSimulation(double tolerance, const std::string &path, StockRecord &stock, StockStateFile &state,
                                  Owned<StockRecord> &made);

// Gives the stock a temporary file of its own, as the document does after reading one. An earlier one is deleted.
void stock_SetFile(StockRecord &stock, const std::string &path);
// Spares a file that may not be written, and one that the stock names but does not own.
void stock_DeleteFile(const StockRecord &stock, const std::string &path);

// Boxes.

// The mesh's box in a frame (null: the world); BadArgument without a mesh. For a PartOffset the part's box grown on all
// six sides, or without that the stock's own box.
Status stock_GetBox(const CoordFrame *frame, const BoundingBox *partBox, const StockRecord &stock, BoundingBox &box);
// Of the mesh while that is current, else of the simulation's model; NullReference when there is none.
Status stock_GetCurrentBox(const StockRecord &stock, BoundingBox &box);

// For another unit. The model is to be made anew.
void stock_Scale(double factor, StockRecord &stock);

// Moving. Only the first moves the simulation's model too, and renews the id.

void stock_Move(const Geom *part, StockRecord &stock, const Vec3 &vector);
void stock_MoveMesh(StockRecord &stock, const Vec3 &vector);
// The stock's box becomes the mesh's, which takes in the margin. Nothing without a mesh.
void stock_TransformMesh(FrameMapping direction, StockRecord &stock, const CoordFrame &frame);
// With the part, which has this box afterwards. The model is to be made anew. A box that no longer lies along the axes
// becomes an Import.
void stock_Turn(FrameMapping direction, const CoordFrame &frame, const BoundingBox &partBox, StockRecord &stock);

// The height map for the simulation.

// The cell size for a quality of 1 to 10: from 500 to 2000 cells along the longer side.
double stock_ChooseGridStep(bool metric, int quality, const BoundingBox &box);

// With cell flags. Only a PartOffset needs the part. A kind without a name gives a null map.
Status stock_BuildHeightMap(bool metric, int quality, Geom *part, StockRecord &stock, Owned<HeightMap> &map);

// The id, heights and flags of the model's map, without its sizes. BadArgument when there is no such map, or no file to
// read; WriteFailed also for a path that the stock names but does not own; ReadFailed for a file of another size.
// A failure leaves map and file as they were.
Status stock_WriteHeightMap(const StockRecord &stock, const std::string &path);
Status stock_ReadHeightMap(StockRecord &stock, const std::string &path);
