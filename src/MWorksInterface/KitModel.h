// The simulation's model when it is the kit's; shared by the files behind MWInterface.h.
#pragma once

#include "MWorksInterface/MWInterface.h"
#include "kits/simkit/LiKit.h"

struct KitModel : CutSimModel {
  KitModel(bool polygonal, LiHandle stockSolid);
  ~KitModel() override;

  LiHandle stock, tool, holder;  // the tool is null until an operation is prepared
  Owned<LiSession> session;
  OperationColours colours;
  std::array<RgbColor, kComparisonBands> bandColours{
      {{255, 0, 0}, {255, 128, 0}, {0, 255, 0}, {0, 255, 255}, {0, 0, 255}}};
  bool comparing = false;
  const ClsRecord *lastRecord = nullptr;  // of the last move; only ever compared
};

// Null for none, and for a height map.
inline KitModel *AsKitModel(CutSimModel *model) { return dynamic_cast<KitModel *>(model); }
inline const KitModel *AsKitModel(const CutSimModel *model) { return dynamic_cast<const KitModel *>(model); }

inline Status KitStatus(LiResult result) { return result == LiResult::Ok ? Status::Ok : Status::SimulationFailed; }

// The stock stays as it is.
void MWInterface_MakePolygonal(KitModel &model);
// Gives the model's colours to its stock, tool and holder.
void MWInterface_ApplyColours(KitModel &model);
