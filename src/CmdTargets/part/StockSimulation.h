// StockSimulation: the part's stock, and the cutting of toolpaths into its model (Simulation/CutSim.h).
//
// The stock that each operation has left is kept in a temporary file, from which the next operation starts. So every
// run first cuts the earlier operations whose stock is missing or old. Failures are reported here. Without a stock or a
// toolpath there is nothing to simulate, which is no failure.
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
// How often a run repaints the view. Often is for a simulation that the user watches: the settings say how many moves
// there are from picture to picture. With Seldom drawing takes at most a quarter of the time.
enum class Repaint { No, Seldom, Often };

class StockSimulation {
 public:
  StockSimulation(PartModel &model, CutSimKind modelKind) : part(model), kind(modelKind) {}

  // The stock.

  // Null without a stock.
  StockRecord *GetStock() const { return stock.get(); }
  // Replaces the stock, and returns the old one; both may be null. Sends HintStockChanged. The new stock's model is
  // made when it is first needed.
  Owned<StockRecord> SetStock(Owned<StockRecord> made);
  // Both also make the stock's model anew, and put the toolpaths that rely on the stock out of date. Without a stock
  // they do nothing, except that MoveStock still sends HintStockMoved.
  void MoveStock(const Vec3 &way);
  // Call this after the part was mapped in this way.
  void TurnStock(FrameMapping direction, const CoordFrame &frame);
  // Frees the stock and all saved states. The caller sends HintStockChanged.
  void DeleteSimulation();

  // The stock's model.

  // Makes the model if it is missing. False without a stock, or when that fails.
  bool EnsureModel();
  // Makes the model anew and uncut, after the stock, the simulation module or the accuracy has changed. Sends
  // HintStockChanged.
  void RebuildStockModel();
  // Loads the state after the current operation or, with none current, what the last run has left; else the uncut
  // stock.
  void RestoreOperationStock();
  // Notes the stock of the current operation, so that RestoreOperationStock still loads it when no operation is current
  // any more.
  void KeepOperationStock();
  // Deletes the file of a saved state. Call this before the state's record is freed.
  void ForgetState(StockStateFile &state);
  // Both take the colours from the settings.
  void SetSimulationColors();
  void SetComparisonColors();

  // Whether the stock that the operation has left is saved, and nothing has changed up to there.
  bool HasStockAfter(const MopRecord &op) const;

  // Holds pictures back for a moment. Call this at the start of a command that simulates to the end: most are done
  // before a picture on the way would help.
  void HoldPictures();

  // Simulation of whole operations. Aborted when the user has stopped it, or the status of a failure.

  Status SimulateOperation(MopRecord &op, Repaint repaint = Repaint::Seldom);
  // Simulates every operation up to `last` anew.
  Status SimulateUpTo(MopRecord &last, Repaint repaint = Repaint::Seldom);
  // Tells the user which operations have clashed. Call this after a run: the picture may not show them all, because
  // later operations may have cut the marks away.
  void TellClashes() const;

  // Simulation by hand, over the selected operations, or all if none is selected. A cancel pauses it, and the next call
  // goes on from there. After the end of several operations none is selected, so that the stock can be seen.

  void Simulate(SimulateUntil until);
  // Ends the simulation and loads the uncut stock.
  void Rewind();
  // Ends the simulation; the model stays as it is. Call this before a toolpath changes, for the stepper points into it.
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
