/*
 * Cuts operations one after another into a single stock model and saves its state after each, so
 * that the stock can be loaded again as an operation left it. SimulateOperation, SimulateUpTo and
 * Simulate all set up a Run, and Continue works through its list: EnterOperation makes the
 * stepper, ShowMove draws between moves, and LeaveOperation saves or forgets the state and steps
 * on. Views are repainted in the middle of cutting, so calls can come back in here while a run is
 * on the call stack. `cutting` guards against that: a new run is refused, and ResetSimulation only
 * marks the present one as ended.
 */
#include "CmdTargets/part/StockSimulation.h"

#include <fcntl.h>
#include <unistd.h>

#include "CmdTargets/part/PartModel.h"
#include "CmdTargets/part/outdating.h"
#include "MWorksInterface/MWInterface.h"
#include "Simulation/SimRun.h"
#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/cls.h"

namespace {

void Report(Status status) {
  if (status != Status::Ok) (void)appsup_ReportError(status);
}

// A speed of 0.5 with a maximum of 200 gives 100 moves. The lower limit of 1 matters because
// ShowMove divides by the result, and the upper one keeps the cast within an int.
int MovesPerRepaint(const Settings &settings) {
  return static_cast<int>(std::clamp(std::round(settings.simulationSpeed * settings.simulationSpeedMax), 1.0, 1e9));
}

// Only a state without a file is given a new name.
Status SaveState(StockRecord &stock, StockStateFile &state) {
  std::string path;
  if (!stock_StateFileExists(state)) QX_TRY(MakeStockFileName(path));
  return CutSim_SaveState(stock, path, state);
}

bool HasClashed(const ClsToolpath &toolpath) {
  return std::any_of(toolpath.records.begin(), toolpath.records.end(),
                     [](const ClsRecord &record) { return (record.flags & (kClsClash20 | kClsClash40)) != 0; });
}

// Lowers the flag on every way out of the scope. It holds a reference into the run, so the run
// must not be destroyed or replaced while this lives.
class [[nodiscard]] Raised {
 public:
  explicit Raised(bool &raised) : flag(raised) { flag = true; }
  ~Raised() { flag = false; }

 private:
  bool &flag;
};

}  // namespace

// A name is never given twice: a record keeps its path after its file is gone.
Status MakeStockFileName(std::string &path) {
  static int counter = 0;
  std::string folder;
  QX_TRY(tempdir_ProcessFolder(folder));
  for (;;) {
    const std::string name = text_Format("%sQX%d.qxs", folder.c_str(), ++counter);
    // O_EXCL makes the test and the creation one step: a name that is already taken gives EEXIST,
    // and the next number is tried. Any other error ends the search, or it would loop for ever in
    // a folder that can't be written.
    const int descriptor = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (descriptor < 0 && errno == EEXIST) continue;
    if (descriptor < 0) return Status::WriteFailed;
    close(descriptor);
    path = name;
    return Status::Ok;
  }
}

// The stock and its model.

Owned<StockRecord> StockSimulation::SetStock(Owned<StockRecord> made) {
  // This must come before the exchange, for it clears the state files and the model through
  // `stock`, which still has to be the old one.
  DropModel();
  Owned<StockRecord> before = std::exchange(stock, std::move(made));
  if (stock) OutdateForNewStock(part);
  part.UpdateAllViews(HintStockChanged);
  return before;
}

void StockSimulation::MoveStock(const Vec3 &way) {
  if (stock) {
    // The stock changes first, then the model is rebuilt from it; the states saved from the old
    // model go in DropModel.
    stock_Move(&part.GetPartGeometry(), *stock, way);
    OutdateForNewStock(part);
    RebuildStockModel();
  }
  part.UpdateAllViews(HintStockMoved, way);
}

void StockSimulation::TurnStock(FrameMapping direction, const CoordFrame &frame) {
  if (!stock) return;
  stock_Turn(direction, frame, part.GetGeometryBoundingBox(), *stock);
  OutdateForNewStock(part);
  RebuildStockModel();
}

void StockSimulation::DeleteSimulation() {
  DropModel();
  stock.reset();
}

void StockSimulation::DropModel() {
  ResetSimulation();
  // A run that is cutting survives ResetSimulation, and its stepper would go on pointing to the
  // model that is freed below.
  if (run && run->stepper) run->stepper->model = nullptr;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) ForgetState(*op->stockState);
  if (!stock) return;
  ForgetState(*stock->stateFile);
  stock->simulationModel.reset();
}

void StockSimulation::ForgetState(StockStateFile &state) {
  // The record behind the pointer may be freed after this call, so `loadedState` must not keep its
  // address.
  if (stock && stock->loadedState == &state) stock->loadedState = nullptr;
  stock_ClearStateFile(state);
}

void StockSimulation::ForgetStatesAfter(const MopRecord &op) {
  bool hasPassed = false;
  for (const Owned<MopRecord> &other : part.GetOperationRing()) {
    if (hasPassed) ForgetState(*other->stockState);
    // Set after the test, so the operation itself keeps its state: with A, B, C and `op` = B, only
    // C loses its own.
    hasPassed = hasPassed || other.get() == &op;
  }
}

int StockSimulation::Quality() const { return part.settings.stockTol[part.GetUnitMode()]; }

// A model that came with a part file lacks the uncut state, and is made anew.
bool StockSimulation::EnsureModel() {
  if (!stock) return false;
  // Both are needed: the model to cut into, and the file of the uncut state to go back to.
  if (stock->simulationModel && stock_StateFileExists(*stock->stateFile)) return true;
  const CWaitCursorGuard wait;
  DropModel();
  const Status status = status_Guard([&] {
    std::string path;
    QX_TRY(MakeStockFileName(path));
    const bool polygonal = part.settings.simulationModule == SimulationModule::Polygonal;
    return CutSim_CreateModel(kind, polygonal, Quality(), path, &part.GetPartGeometry(), *stock);
  });
  Report(status);
  SetSimulationColors();
  return status == Status::Ok;
}

void StockSimulation::RebuildStockModel() {
  DropModel();
  EnsureModel();
  part.UpdateAllViews(HintStockChanged);
}

void StockSimulation::RestoreOperationStock() {
  // While a stepper exists the model belongs to the run, and loading another state would spoil a
  // cut that is under way or paused.
  if (GetStepper() || !EnsureModel()) return;
  const MopRecord *op = part.GetCurrentOperation();
  // `lastCut` may point to a deleted operation, so it is looked up in the part before it is used.
  // If its state has been forgotten since, the uncut stock is loaded below.
  if (!op && part.HasOperation(lastCut)) op = lastCut;
  Report(CutSim_RestoreModel(op && mop_HasStockState(*op) ? *op->stockState : *stock->stateFile, *stock));
}

void StockSimulation::KeepOperationStock() {
  // With no current operation the earlier note stays.
  if (const MopRecord *op = part.GetCurrentOperation()) lastCut = op;
}

void StockSimulation::SetSimulationColors() {
  if (!stock || !stock->simulationModel || stock->simulationModel->kind != CutSimKind::Kit) return;
  const Settings &settings = part.settings;
  const OperationColours colours{
      .stock = settings.stockColor, .cut = settings.cutStockColor, .tool = settings.toolColor};
  Report(MWInterface_SetOperationColours(settings.stockTransparency, colours, *stock->simulationModel));
}

void StockSimulation::SetComparisonColors() {
  if (!stock || !stock->simulationModel || stock->simulationModel->kind != CutSimKind::Kit) return;
  const Settings &s = part.settings;
  // The bands count from the most gouged, 0 for psColorL2, to the most left, 4 for psColorM2,
  // which is the reverse of the order in Settings.
  int band = 0;
  for (const RgbColor color : {s.psColorL2, s.psColorL1, s.psColorLMid, s.psColorM1, s.psColorM2}) {
    Report(MWInterface_SetColour(band++, color, *stock->simulationModel));
  }
}

// Runs.

bool StockSimulation::HasStockAfter(const MopRecord &op) const {
  for (const Owned<MopRecord> &earlier : part.GetOperationRing()) {
    // Tested before the loop ends at `op`, so the operation itself must be up to date, too.
    if (mop_AwaitsSimulation(*earlier)) return false;
    if (earlier.get() == &op) break;
  }
  return mop_HasStockState(op);
}

void StockSimulation::HoldPictures() {
  // ShowMove heeds this time only for Repaint::Seldom; a simulation that the user watches is not
  // held back.
  nextPicture = std::chrono::steady_clock::now() + std::chrono::milliseconds(400);
}

Status StockSimulation::SimulateOperation(MopRecord &op, Repaint repaint) { return RunThrough({&op}, repaint); }

Status StockSimulation::SimulateUpTo(MopRecord &last, Repaint repaint) {
  HoldPictures();
  std::vector<MopRecord *> operations;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    operations.push_back(op.get());
    if (op.get() == &last) break;
  }
  return RunThrough(std::move(operations), repaint);
}

Status StockSimulation::RunThrough(std::vector<MopRecord *> operations, Repaint repaint) {
  // The call has come from within a run, for instance through a repaint, and that run still needs
  // its data. A paused run, in contrast, is given up by the next line.
  if (run && run->cutting) return Status::Aborted;
  ResetSimulation();
  // EnsureModel has already reported its failure; the status only tells the caller. No stock
  // counts as success.
  if (!EnsureModel()) return stock ? Status::SimulationFailed : Status::Ok;
  BeginRun(std::move(operations));
  const Status status = Continue(SimulateUntil::End, repaint);
  // Also after an abort: unlike Simulate, this leaves no paused run behind.
  ResetSimulation();
  return status;
}

// Begins a run that cuts the wanted operations. All others from the first one that is due up to the last wanted one are
// cut anew, too.
void StockSimulation::BeginRun(std::vector<MopRecord *> wanted) {
  const auto isWanted = [&](const MopRecord *op) { return std::ranges::count(wanted, op) > 0; };
  std::vector<MopRecord *> operations;
  bool isDue = false;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    // Once one operation is due, so are those after it, as each starts from the stock that the one
    // before has left. With A, B, C, D, where B is due and C is wanted, the loop collects B, C and
    // D; then D is dropped, being behind the last wanted one. A keeps its saved state.
    isDue = isDue || mop_AwaitsSimulation(*op);
    if (isWanted(op.get()) || (isDue && op->toolpath)) operations.push_back(op.get());
  }
  while (!operations.empty() && !isWanted(operations.back())) operations.pop_back();
  run.emplace(std::move(wanted), std::move(operations));
}

void StockSimulation::Simulate(SimulateUntil until) {
  if ((run && run->cutting) || !EnsureModel()) return;
  // A run that exists here is a paused one. It goes on with its own list, whatever is selected by
  // now.
  if (!run) {
    const OperationSelection selection = part.GetSelectedOrAllOperations();
    BeginRun({selection.begin(), selection.end()});
  }
  const Status status = Continue(until, Repaint::Often);
  // Aborted alone does not mean paused. It also comes when the user declines the change of model,
  // which leaves no stepper, or when the run was ended during a repaint. Such a run can't be
  // resumed and is dropped.
  const bool paused = status == Status::Aborted && run->stepper && !run->ended;
  if (!paused) ResetSimulation();
  if (status == Status::Ok && !part.GetCurrentOperation()) part.SetCurrentOperation(nullptr);
  part.UpdateAllViews(HintRepaint);
  part.UpdateAllViews(HintSimulationState);
  if (status == Status::Ok) TellClashes();
}

void StockSimulation::TellClashes() const {
  std::string names;
  int count = 0;
  // Goes through the whole part, so clashes that earlier runs have found are named again.
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (mop_HasClashed(*op)) names += (count++ > 0 ? ", " : "") + mop_NameInMessages(*op);
  }
  if (count == 0) return;
  appsup_ShowMessage({0,
                      "Operations that have clashed with the stock: %1 (%2).  The Stock tab marks them; a click on one "
                      "shows where.",
                      {std::to_string(count), names}});
}

void StockSimulation::Rewind() {
  ResetSimulation();
  // Otherwise RestoreOperationStock would bring back the cut stock as soon as no operation is
  // current.
  lastCut = nullptr;
  if (stock && stock->simulationModel) Report(CutSim_Rewind(*stock));
  part.UpdateAllViews(HintSimulationState);
  part.UpdateAllViews(HintRepaint);
}

void StockSimulation::ResetSimulation() {
  // Continue and its callees are still working on the run, so it can't be destroyed here. They see
  // the mark after the next move or before the next operation, and the caller of Continue then
  // resets the run.
  if (run && run->cutting) {
    run->ended = true;
  } else {
    run.reset();
  }
}

const ClStepper *StockSimulation::GetStepper() const { return run ? run->stepper.get() : nullptr; }

// Aborted when it has stopped before the end, for whatever reason.
Status StockSimulation::Continue(SimulateUntil until, Repaint repaint) {
  const Abortable busy;
  const Raised cutting(run->cutting);
  Status status = Status::Ok;
  // LeaveOperation advances `next`. The list and `next` are read afresh each time round, because
  // BeginAgain may replace the one and set the other back to 0.
  while (status == Status::Ok && run->next < run->operations.size()) {
    status = status_Guard([&] { return run->ended ? Status::Aborted : ContinueOperation(until, repaint); });
  }
  if (status != Status::Ok && status != Status::Aborted) {
    appsup_ShowMessage({0, "Simulation cannot be performed!  Recreate stock model and try again."});
  }
  return status;
}

Status StockSimulation::ContinueOperation(SimulateUntil until, Repaint repaint) {
  // This must come before `op` is taken from the list: BeginAgain may exchange the list, and then
  // another operation is the next one.
  if (!run->stepper) QX_TRY(AgreeOnModel());
  MopRecord &op = *run->operations[run->next];
  // An operation that is cut only because a later one needs its stock doesn't pause. The minimum
  // relies on the order No, Seldom, Often: Often becomes Seldom, and No stays.
  if (std::ranges::count(run->wanted, &op) == 0) {
    until = SimulateUntil::End;
    repaint = std::min(repaint, Repaint::Seldom);
  }
  SimOutcome outcome = SimOutcome::Moved;
  // A stepper that is already there comes from a pause, and the operation goes on at its next
  // move.
  if (!run->stepper) QX_TRY(EnterOperation(op, outcome));
  const auto goOn = [&](const ClStepper &stepper) {
    ShowMove(stepper.stepCount, repaint);
    // Asked after ShowMove, since the repaint may have ended the run.
    if (run->ended || until == SimulateUntil::NextMove) return false;
    return until == SimulateUntil::End || !sim_CheckZLevelStop(*run->stepper);
  };
  if (outcome == SimOutcome::Moved) QX_TRY(simrun_Continue(goOn, *run->stepper, outcome));
  // Returning before LeaveOperation keeps the stepper and `next`, from which the next call of
  // Simulate goes on.
  if (outcome == SimOutcome::Stopped) return Status::Aborted;
  LeaveOperation(op, outcome);
  return Status::Ok;
}

void StockSimulation::ShowMove(int number, Repaint repaint) {
  using Clock = std::chrono::steady_clock;
  constexpr int kCuttingPerDrawing = 3;
  if (repaint == Repaint::No || number % MovesPerRepaint(part.settings) != 0) return;
  if (repaint == Repaint::Seldom && Clock::now() < nextPicture) return;
  CutSim_FinishCuts(*run->stepper);  // or cutting would count as drawing
  const Clock::time_point start = Clock::now();
  part.UpdateAllViews(HintSimulationRepaint, number);
  const Clock::time_point end = Clock::now();
  // If drawing took 100 ms, the next picture waits for at least 300 ms, so drawing has at most 100
  // of 400 ms.
  nextPicture = end + kCuttingPerDrawing * (end - start);
}

Status StockSimulation::AgreeOnModel() {
  const MopRecord &op = *run->operations[run->next];
  const bool isVoxel = kind == CutSimKind::Kit && part.settings.simulationModule == SimulationModule::Voxel;
  // The question comes up only for a voxel model of the Kit kind and an operation that has both a
  // toolpath and a tool but isn't upright.
  if (!isVoxel || !op.toolpath || !op.tool || simrun_Check(op) == CutSimCheck::Upright) return Status::Ok;
  const bool agreed = appsup_Ask(
      {0,
       "The currently loaded Voxel Simulation Model cannot handle rotated toolpaths!  You can now load the Polygonal "
       "Simulation Model.  Please note that this will invalidate all previous simulation models.  You will have to "
       "reload the stock model and rerun all previous simulations.  Do you want to change?"});
  if (!agreed) return Status::Aborted;
  part.settings.simulationModule = SimulationModule::Polygonal;
  BeginAgain();
  // Making the new model may have failed, and then there is nothing to cut into.
  return stock->simulationModel ? Status::Ok : Status::Aborted;
}

// A new model is uncut, so whatever was cut into the old one is cut again, also by earlier runs.
void StockSimulation::BeginAgain() {
  std::vector<MopRecord *> operations;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    // Collected before the model is rebuilt, because that deletes the saved states asked for here.
    // Operations from earlier runs aren't among the wanted ones, so they are cut again without a
    // pause.
    if (mop_HasStockState(*op) || std::ranges::count(run->operations, op.get()) > 0) operations.push_back(op.get());
  }
  RebuildStockModel();
  // The run is changed in place, not begun anew, since Raised in Continue refers to its `cutting`
  // flag.
  run->operations = std::move(operations);
  run->next = 0;
  // RebuildStockModel has gone through ResetSimulation, which marked this run as ended; left so,
  // it would stop at once.
  run->ended = false;
}

Status StockSimulation::EnterOperation(MopRecord &op, SimOutcome &outcome) {
  // A setup operation keeps this outcome and gets no stepper, so ContinueOperation passes straight
  // on to LeaveOperation.
  outcome = SimOutcome::NoMoves;
  if (mop_GetCategory(op) == MopCategory::Setup) return Status::Ok;
  // The ring still holds the operation entered before, and the stepper is to get just this one.
  ring_Clear(run->one);
  ring_Append(run->one, &op);
  sim_Start(run->one, 1, run->stepper);
  QX_TRY(simrun_Enter({*stock, part.GetOperationRing(), Quality()}, *run->stepper, outcome));
  SetSimulationColors();
  return Status::Ok;
}

void StockSimulation::LeaveOperation(MopRecord &op, SimOutcome outcome) {
  run->stepper.reset();
  ++run->next;
  // Asked before the new state is saved. The later states were cut from this operation's old stock
  // and are worthless if it was due; if it was up to date, they remain valid.
  if (mop_AwaitsSimulation(op)) ForgetStatesAfter(op);
  if (outcome == SimOutcome::Finished) {
    op.stockState->clashed = HasClashed(*op.toolpath);
    const Status saved = SaveState(*stock, *op.stockState);
    Report(saved);
    // Set even if saving has failed; RestoreOperationStock then finds no state and loads the uncut
    // stock.
    lastCut = &op;
    if (saved == Status::Ok) return;
  }
  // Reached when nothing was cut to the end or the file could not be written, so that no old or
  // incomplete state passes for this operation's stock.
  ForgetState(*op.stockState);
  if (outcome != SimOutcome::Finished) op.stockState->id = NextObjectId();
  if (outcome == SimOutcome::NotShown) {
    appsup_ShowMessage({63006, "The stock model cannot show this operation: %1", {mop_NameInMessages(op)}});
  }
}
