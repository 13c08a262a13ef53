// The cutting simulation's model of a stock: making it, cutting moves into it, and keeping its states in files.
//
// A model is the simulation kit's (MWorksInterface/) or a height map (CutEngine.h); callers need not know which.
// SimRun.h takes whole operations through these calls. What the stock itself needs is in
// cfiles/contact/stock/CutSimModel.h (box, moving, restoring, STL, reading) and works once CutSim_FillHostTable has
// been called.
//
// A state record and the model are in step when the record is the stock's loaded state and both have the same stamp.
// Routines that need the stock's model give NullReference without one; a failure of the kit is SimulationFailed.
#pragma once

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/contact/stock/stock.h"
#include "cfiles/machining/sim.h"

// What an operation asks of the model.
enum class CutSimCheck { FourthAxis = 1, Upright = 301, Rotated = 302 };

// Once at start-up, whether or not the kit has started.
void CutSim_FillHostTable();

// Replaces the stock's model; after a failure it has none. The kit's kind needs MWInterface_StartKit. `quality` is 1 to
// 10. Unless `stateFileName` is empty, the uncut stock is saved as the stock's initial state. Only a PartOffset stock
// needs the part.
Status CutSim_CreateModel(CutSimKind kind, bool polygonal, int quality, const std::string &stateFileName, Geom *part,
                          StockRecord &stock);

// Cutting.

// After every sim_Start, and after the stock has got another model.
Status CutSim_AttachModel(StockRecord &stock, ClStepper &stepper);
void CutSim_SetModeFromCheck(CutSimCheck check, ClStepper &stepper);
// After the operation's first step: makes its tool and puts it at the start.
Status CutSim_PrepareOperation(int quality, StockRecord &stock, ClStepper &stepper);
// Cuts the stepper's move. False, and nothing is cut, without a model or when the model can't show the move.
[[nodiscard]] bool CutSim_CutMove(ClStepper &stepper);
// The kit cuts many moves together, and no later than anyone looks at the model. Their records have their clash marks
// only after this call.
void CutSim_FinishCuts(const ClStepper &stepper);
// What was cut looks uncut again, until a saved state is loaded.
void CutSim_ClearMarks(CutSimModel &model);

// States.

// Saves the stock's state into the record's own file when that exists, else into `fileName`; BadArgument with neither.
// The record becomes the loaded state. After a failure the old state is still there.
Status CutSim_SaveState(StockRecord &stock, const std::string &fileName, StockStateFile &state);
// Back to the initial state.
Status CutSim_Rewind(StockRecord &stock);

// For the stock of a part file; CutSim_ReadModel reads it.
Status CutSim_WriteModel(const CutSimModel &model, OutputFile &file);
