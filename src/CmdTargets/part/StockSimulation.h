// StockSimulation: the part's stock, and the cutting of toolpaths into its model (Simulation/CutSim.h).
//
// The stock as each operation has left it is kept in a temporary file, and the next one starts from there. So every run
// first cuts those before its operations whose stock is missing or old. Failures are reported here. Without a stock, a
// model or a toolpath there is nothing to simulate, which is no failure.
#pragma once

#include <chrono>
#include <optional>
#include <vector>

#include "cfiles/contact/stock/stock.h"
#include "cfiles/machining/sim.h"

class PartModel;
enum class SimOutcome;

// A new, empty file in the temporary folder: for stock_Create, and for saved states.
Status MakeStockFileName(std::string &path);

// How far a simulation by hand goes before it pauses.
enum class SimulateUntil { NextMove, NextZLevel, End };
// On the way. Often is for a simulation that one watches, with the settings' moves from picture to picture; else
// drawing gets a quarter of the time.
enum class Repaint { No, Seldom, Often };

class StockSimulation {
 public:
  StockSimulation(PartModel &model, CutSimKind modelKind) : part(model), kind(modelKind) {}

  // The stock.

  // Null without one.
  StockRecord *GetStock() const { return stock.get(); }
  // In place of the old one, which it gives back; null for none. Sends HintStockChanged. Its model is made when it is
  // first needed.
  Owned<StockRecord> SetStock(Owned<StockRecord> made);
  // Both make its model anew, and put the toolpaths that rely on it out of date. Without a stock they do nothing,
  // but the first still sends HintStockMoved.
  void MoveStock(const Vec3 &way);
  // After the part was mapped so.
  void TurnStock(FrameMapping direction, const CoordFrame &frame);
  // Frees the stock and all saved states. The caller sends HintStockChanged.
  void DeleteSimulation();

  // Its model.

  // Whether there is one now.
  bool EnsureModel();
  // Anew and uncut, after the stock, the simulation module or the accuracy has changed. Sends HintStockChanged.
  void RebuildStockModel();
  // Loads the state after the current operation or, with none current, what the last run has left; else the uncut
  // stock.
  void RestoreOperationStock();
  // What it loads now, it also loads when none is current any more.
  void KeepOperationStock();
  // Deletes its file; before the record is freed.
  void ForgetState(StockStateFile &state);
  // From the settings.
  void SetSimulationColors();
  void SetComparisonColors();

  // Whether the operation has left one, and nothing has changed up to there.
  bool HasStockAfter(const MopRecord &op) const;

  // At the start of a command that cuts to an end: most are done before a picture on the way would help.
  void HoldPictures();

  // Whole operations of the ring. Aborted when the user has stopped it, or the status of a failure.

  Status SimulateOperation(MopRecord &op, Repaint repaint = Repaint::Seldom);
  // Every operation up to `last` anew.
  Status SimulateUpTo(MopRecord &last, Repaint repaint = Repaint::Seldom);
  // After a run: tells the user which operations have clashed, for the next ones may have cut their marks away.
  void TellClashes() const;

  // By hand, over the selected operations or else all. A cancel pauses it, and the next call goes on from there. After
  // the end of several none is current, so that the stock can be seen.

  void Simulate(SimulateUntil until);
  // Ends it and loads the uncut stock.
  void Rewind();
  // Ends it; the model stays as it is. To be called before a toolpath changes, for the stepper points into it.
  void ResetSimulation();
  // Null unless a simulation is running or paused; the view then draws the tool there.
  const ClStepper *GetStepper() const;

 private:
  struct Run {
    std::vector<MopRecord *> wanted;
    std::vector<MopRecord *> operations;  // with those that are due before them, which are cut without a pause
    std::size_t next = 0;                 // the one that is being cut, or is to be entered
    OperationSelection one;               // that operation, as the stepper takes it
    Owned<ClStepper> stepper;             // null between two operations
    bool cutting = false;                 // it can't end just now, only be marked `ended`
    bool ended = false;
  };

  void DropModel();
  void ForgetStatesAfter(const MopRecord &op);
  Status RunThrough(std::vector<MopRecord *> operations, Repaint repaint);
  void BeginRun(std::vector<MopRecord *> wanted);
  Status Continue(SimulateUntil until, Repaint repaint);
  Status ContinueOperation(SimulateUntil until, Repaint repaint);
  void ShowMove(int number, Repaint repaint);
  Status EnterOperation(MopRecord &op, SimOutcome &outcome);
  Status AgreeOnModel();
  void BeginAgain();
  void LeaveOperation(MopRecord &op, SimOutcome outcome);
  int Quality() const;

  PartModel &part;
  CutSimKind kind;
  Owned<StockRecord> stock;
  std::optional<Run> run;
  const MopRecord *lastCut = nullptr;  // by the last run; it may be gone
  std::chrono::steady_clock::time_point nextPicture;
};
