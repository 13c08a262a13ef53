// The layer between the cutting simulation and its kit (kits/simkit): stocks, tools and moves become the kit's calls,
// its clashes become marks on CL records. KitConfig.h starts and stops the kit, KitWindow.h lets it draw.
//
// Simulation/CutSim.h is the way in for all but starting, colours and the comparison. A model that is not the kit's
// gives NullReference, a failure of the kit SimulationFailed.
#pragma once

#include "cfiles/base/color.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/contact/stock/stock.h"
#include "cfiles/machining/sim.h"

// Once, before the first model.
Status MWInterface_StartKit();

// The model.

Status MWInterface_CreateModel(bool polygonal, int quality, Geom *part, StockRecord &stock, Owned<CutSimModel> &model);
Status MWInterface_GetStockBox(const CutSimModel &model, BoundingBox &box);
// With all that has been cut.
void MWInterface_TranslateModel(CutSimModel &model, const Vec3 &vector);

// Cutting, with the stepper's model. Nothing is done for an operation without a tool.

Status MWInterface_PrepareTool(int quality, const ClStepper &stepper);
// The move is only noted, and made together with others. False without a prepared tool.
[[nodiscard]] bool MWInterface_CutMove(const ClStepper &stepper);
// Makes the moves that wait. A move's record has kClsClash20 then if the tool has hit the stock at rapid, kClsClash40
// if the holder or the shank has, at a feed too. To be called before a record goes, unless the run has failed.
void MWInterface_FinishCuts(CutSimModel &model);

// Files. After a failure the model and the old file are as they were.

// WriteFailed when the file can't be made.
Status MWInterface_SaveState(const std::string &path, const CutSimModel &model);
// CannotOpenFile when it is missing.
Status MWInterface_RestoreState(const std::string &path, CutSimModel &model);
Status MWInterface_WriteEnvironment(const CutSimModel &model, OutputFile &file);
Status MWInterface_ReadEnvironment(bool polygonal, InputFile &file, Owned<CutSimModel> &model);
// Binary and closed. CannotOpenFile and WriteFailed as for any file.
Status MWInterface_ExportStl(double tolerance, const CutSimModel &model, const std::string &path);

// Colours.

struct OperationColours {
  RgbColor stock{190, 195, 205}, cut{235, 190, 90}, tool{160, 160, 160}, clash{255, 0, 0};
};
inline constexpr int kMostTranslucencySteps = 16;  // opaque

// The stock's colour and translucency change at once; the others hold for what is cut from now on.
Status MWInterface_SetOperationColours(int translucencyStep, const OperationColours &colours, CutSimModel &model);
// What has been cut so far gets the stock's colour.
void MWInterface_ClearCutColours(CutSimModel &model);

// The comparison: the stock is shown in five bands, by its distance from the part, with the limits -x, -x/3, x/3 and x.

inline constexpr int kComparisonBands = 5;

// Band 0 is the deepest gouge; BadArgument for one that there is not. It shows with the next MWInterface_Compare.
Status MWInterface_SetColour(int band, RgbColor colour, CutSimModel &model);
Status MWInterface_Compare(double x, const Geom &part, StockRecord &stock);
void MWInterface_EndCompare(CutSimModel &model);
