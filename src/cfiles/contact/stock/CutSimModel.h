// The model that the simulation cuts: as much of it as the stock, which holds it, has to know. The simulation lives
// above the engine: it derives its own record from this one, and serves the calls below through the host table. Until
// it does so, the calls that return a status fail.
#pragma once

#include <string>

#include "cfiles/base/host/host.h"
#include "cfiles/contact/stock/GBUFF.h"

enum class CutSimKind : std::int32_t { HeightMap = 0, Kit = 1 };
enum class CutSimMode : std::int32_t { Voxel = 0, Polygonal = 1, FiveAxis = 2 };

struct CutSimModel;
void CutSim_DestroyModel(CutSimModel *&model);

struct CutSimModel {
  static constexpr auto kFree = &CutSim_DestroyModel;
  virtual ~CutSimModel() = default;

  CutSimKind kind = CutSimKind::HeightMap;
  CutSimMode mode{}, builtMode{};  // how the kit is to cut, and what its session was made for
  ObjectId stamp = 0;              // of the last change of the content
  ObjectId unreadableState = -1;   // the stamp of a state that failed to load, which a repaint need not try again
  Status unreadableBecause = Status::Ok;
  Owned<HeightMap> heightMap;  // null in a model of the kit
};

inline void CutSim_DestroyModel(CutSimModel *&model) { delete std::exchange(model, nullptr); }

inline Status CutSim_GetModelBox(const CutSimModel &model, BoundingBox &box) {
  return host_Table().simulation.getModelBox(model, box);
}

inline void CutSim_TranslateModel(const Geom *part, StockRecord &stock, const Vec3 &vector) {
  host_Table().simulation.translateModel(part, stock, vector);
}

// Loads a saved state into the stock's model, and makes it the stock's loaded state.
inline Status CutSim_RestoreModel(StockStateFile &state, StockRecord &stock) {
  return host_Table().simulation.restoreModel(state, stock);
}

inline Status CutSim_ExportStockStl(double tolerance, const StockRecord &stock, const std::string &path) {
  return host_Table().simulation.exportStockStl(tolerance, stock, path);
}

// Reads the model that a part file of version 4 or later keeps with the stock.
inline Status CutSim_ReadModel(InputFile &file, Owned<CutSimModel> &model) {
  return host_Table().simulation.readModel(file, model);
}
