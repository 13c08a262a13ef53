// The preferences that act on OK: tolerances, machining, simulation and commands.
#include "CmdTargets/operations/OperationEdits.h"
#include "cfiles/base/geometry/bs.h"
#include "classlib/controls/TrackBar.h"
#include "classlib/forms/CDialog.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/OperationPage.h"
#include "dialogs/pictures/preferences.h"

namespace {

constexpr int kSteps = 10;
constexpr double kRounding = 1e-9;  // so that a value which a slider has set shows as that position

// Edits copies of the settings. Tolerances are kept separately for each unit mode, and only those
// of the current mode are read and written.
class TolerancesDlg : public CDialog<OperationPage> {
 public:
  TolerancesDlg() : CDialog(tr("Set Part Tolerances")) { SetHelpID(1190); }

 private:
  Dialog Describe() override {
    const double step = Doc().IsMetric() ? 0.1 : 0.01;
    // Keeps the spin buttons from reaching zero: in metric units a step down from 0.1 stays at
    // 0.1. Typed values are checked in Confirms.
    const Bound notBelowStep = EachWay([step](double, double after) { return std::max(after, step); });
    // The factor falls as the slider goes towards Fine: position 1 gives (11 - 1) / 10 = 1,
    // position 10 gives 0.1. It is computed only when the slider is used, so a stored factor
    // between two positions survives an OK that did not touch it.
    const Action sample = [this] { samplingFactor = (kSteps + 1.0 - resolution) / kSteps; };
    const Group faceting{tr("Part Faceting"),
                         {{Note(tr("Chordal Deviation / Chord Height Tolerance"))},
                          {Label(tr("Tolerance (t)")), Number(1165, partTolerance).Spin(1558, step, notBelowStep)}},
                         {Picture(kNoId, kChordPicture)}};
    const Group hookup{tr("Curve Hookup"),
                       {{Note(tr("Minimum distance between ends for hookup:"))},
                        {Label(tr("Distance (d)")), Number(1166, hookupTolerance).PositiveSpin(1559, step)}},
                       {Picture(kNoId, kHookupPicture)}};
    const Group sampling{tr("Part Sampling Resolution"),
                         {{TrackBar(1629, resolution, 1, kSteps).Marks({tr("Standard"), tr("Fine")}).Then(sample)}}};
    return {{{faceting, hookup, sampling}}};
  }

  // Smaller ones would not be read back at the next start.
  bool Confirms() override {
    // Both limits are themselves refused: a part tolerance of exactly 1e-6 is invalid.
    const bool areValid = partTolerance > 1e-6 && hookupTolerance > 1e-14;
    if (!areValid) appsup_ShowMessage({0, "Invalid value"});
    return areValid;
  }

  void OnOK() override {
    s.partTol[Doc().GetUnitMode()] = partTolerance;
    s.hookupTol[Doc().GetUnitMode()] = hookupTolerance;
    s.partSamplingFactor = samplingFactor;
    // The general tolerance of the geometry functions follows the faceting tolerance, so the two
    // change together.
    bs_SetTolerance(Tolerance::General, partTolerance);
  }

  Settings &s = Doc().settings;
  double partTolerance = s.partTol[Doc().GetUnitMode()], hookupTolerance = s.hookupTol[Doc().GetUnitMode()];
  double samplingFactor = s.partSamplingFactor;
  // The inverse of the slider's formula: a factor of 0.3 gives 11 - 3 = 8. The cast cuts off, so
  // without kRounding a result just below 8 would show as 7. samplingFactor must be declared
  // before this member, as initialisers run in the order of declaration.
  std::int32_t resolution = static_cast<std::int32_t>(kSteps + 1 - samplingFactor * kSteps + kRounding);
};

// The boxes ask what to output as lines, while the setting says what to keep as curves. The page
// therefore works on the inverted bits and inverts them again on OK.
class MachiningDlg : public CDialog<OperationPage> {
 public:
  MachiningDlg() : CDialog(tr("Set Machining Preferences")) { SetHelpID(1267); }

 private:
  // The mask of the kinds that the page can change. Inverting with it leaves other bits as they
  // are.
  static constexpr int kAllCurved = kKeepArcs | kKeepHelices | kKeepSpirals;

  Dialog Describe() override {
    // The three boxes share one number, and each changes only its own bit.
    const Group output{tr("Output"),
                       {{Check(1418, tr("Output arcs as linear segments"), linear).Bit(kKeepArcs)},
                        {Check(1420, tr("Output helix motions as linear segments"), linear).Bit(kKeepHelices)},
                        {Check(1419, tr("Output spiral motions as linear segments"), linear).Bit(kKeepSpirals)}}};
    const Group programmed{
        tr("Programmed Point"),
        {{Option(1415, tr("Tool Tip"), point, ProgrammedPoint::ToolTip)},
         {Option(1416, tr("Tool Center"), point, ProgrammedPoint::ToolCentre)}},
        {Picture(1417, [this] { return kToolCentrePictures.NumberOf(point == ProgrammedPoint::ToolCentre); })}};
    return {{{output, programmed}}};
  }

  void OnOK() override {
    mopedit_SetProgrammedPoint(point, Doc());
    // With all three kinds kept, linear is 0. Ticking the first box sets kKeepArcs in it, and the
    // inversion leaves helices and spirals as the kinds to keep.
    mopedit_SetKeptArcs(linear ^ kAllCurved, Doc());
  }

  ProgrammedPoint point = Doc().settings.programmedPoint;
  // Despite its name, the setting holds the kinds that are kept as curves.
  std::int32_t linear = Doc().settings.outputLinearizedArcs ^ kAllCurved;
};

const UserText kChangeModule{
    62297,
    "Changing simulation modules will invalidate all created simulation models.  You will have to "
    "rerun all simulations.  Do you want to change?"};
const UserText kModuleChanged{62344,
                              "Changing Simulation Model!  Please rerun simulations to see the effects of the change."};
const UserText kAccuracyChanged{
    62343,
    "Changing the accuracy of the simulation model!  Please rerun simulations to see the effects of the change."};

// Speed, interval and tool display need no more than a repaint. A new module or accuracy makes the
// existing simulation model useless, so those two go through Rebuild.
class SimulationDlg : public CDialog<> {
 public:
  SimulationDlg() : CDialog(tr("Set Simulation Preferences")) { SetHelpID(1312); }

 private:
  // Uses the spin step only for its direction and goes by powers of ten: 250 becomes 2500 upwards
  // and 25 downwards. The lower end is 10, and the upper end of 1e9 still fits the 32-bit
  // interval.
  static double Tenfold(double before, double after) {
    return after > before ? std::min(before * 10, 1e9) : std::max(std::trunc(before / 10), 10.0);
  }

  Dialog Describe() override {
    // The speed is taken from the slider only when that is moved, so a stored speed that the
    // slider cannot show exactly is not changed by a mere OK.
    const Action confirm = [this] { ConfirmModule(); }, takeSpeed = [this] { speed = 1.0 * speedPosition / kSteps; };
    const Group model{
        tr("Simulation Model"),
        {{Option(1420, tr("Voxel Model"), clickedModule, SimulationModule::Voxel).Then(confirm),
          Option(1421, tr("Polygonal Model"), clickedModule, SimulationModule::Polygonal).Then(confirm)}}};
    const Group pace{tr("Simulation Speed"),
                     {{TrackBar(1549, speedPosition, 1, kSteps).Marks({tr("Min"), tr("Max")}).Then(takeSpeed)},
                      {Label(tr("Maximum Display Interval:")), Number(1551, interval).Spin(1550, 1, Tenfold)}}};
    const Group fineness{tr("Simulation Accuracy"),
                         {{TrackBar(1630, accuracy, 1, kSteps).Marks({tr("Standard"), tr("Medium"), tr("Fine")})}}};
    const Group tool{tr("Tool Display"),
                     {{Option(1399, tr("Solid"), toolMode, ToolDisplayMode::Solid),
                       Option(1401, tr("Wireframe"), toolMode, ToolDisplayMode::Wire),
                       Option(1400, tr("Transparent"), toolMode, ToolDisplayMode::Translucent),
                       Option(1048, tr("None"), toolMode, ToolDisplayMode::None)},
                      {Check(1318, tr("Display Tool Holder During Simulation"), showHolder)}}};
    return {{{model, pace, fineness, tool}}};
  }

  // The options write to clickedModule, and chosenModule follows only after a yes. After a no the
  // click is undone by copying the chosen module back. Clicking the module already chosen asks
  // nothing.
  void ConfirmModule() {
    if (clickedModule != chosenModule && appsup_Ask(kChangeModule)) chosenModule = clickedModule;
    clickedModule = chosenModule;
  }

  void OnOK() override {
    s.toolDisplayMode = toolMode;
    s.toolHolderDisplay = showHolder;
    s.simulationSpeed = speed;
    s.simulationSpeedMax = interval;
    // The module is tested first. Rebuild stores the accuracy too, so if both have changed the
    // user gets one message and the model is rebuilt once.
    if (chosenModule != s.simulationModule) return Rebuild(kModuleChanged);
    if (accuracy != s.stockTol[Doc().GetUnitMode()]) return Rebuild(kAccuracyChanged);
    Doc().UpdateAllViews(HintRepaint);
  }

  void Rebuild(const UserText &why) {
    s.simulationModule = chosenModule;
    // The accuracy is a slider position from 1 to 10 and not a length, so both unit modes get the
    // same number.
    s.stockTol = {accuracy, accuracy};
    appsup_ShowMessage(why, MessageIcon::Information);
    // Comes after the settings are stored, so that the rebuilt model can use the new ones.
    Doc().simulation.RebuildStockModel();
  }

  Settings &s = Doc().settings;
  // clickedModule starts as a copy of chosenModule, which therefore has to be declared first.
  SimulationModule chosenModule = s.simulationModule, clickedModule = chosenModule;
  ToolDisplayMode toolMode = s.toolDisplayMode;
  std::int32_t showHolder = s.toolHolderDisplay;
  double speed = s.simulationSpeed;
  // Speeds above 1 show as the last position. A speed of 0.3 gives 3, and kRounding keeps a
  // product just below 3 from being cut to 2.
  std::int32_t speedPosition = static_cast<std::int32_t>(std::min(speed, 1.0) * kSteps + kRounding);
  std::int32_t interval = s.simulationSpeedMax, accuracy = s.stockTol[Doc().GetUnitMode()];
};

// Edits copies of three flags. They concern how commands behave, so OK stores them without
// updating a view.
class CommandsDlg : public CDialog<> {
 public:
  CommandsDlg() : CDialog(tr("Set Command Preferences")) { SetHelpID(1365); }

 private:
  Dialog Describe() override {
    const Group recalling{tr("Previous Command Recall "),
                          {{Check(1650, tr("Recall previous command on Right Mouse Button"), recall)}}};
    // Two options on one flag: byDialog is true for the first and false for the second.
    const Group transforms{tr("Transform Commands "),
                           {{Option(1651, tr("Dialog Version"), byDialog, true)},
                            {Option(1652, tr("Command Line Version"), byDialog, false)}}};
    const Group extraction{tr("Curve Extraction Commands "),
                           {{Check(1318, tr("Fit arcs in commands that extract curves from 3D model "), fitArcs)}}};
    return {{{recalling, transforms, extraction}}};
  }

  void OnOK() override {
    s.rightMouseButtonRecall = recall;
    s.dialogTransformCommands = byDialog;
    s.fitArcsToCurves = fitArcs;
  }

  Settings &s = Doc().settings;
  std::int32_t recall = s.rightMouseButtonRecall, byDialog = s.dialogTransformCommands, fitArcs = s.fitArcsToCurves;
};

const Command kTolerances{
    {.id = 32876, .name = "Tolerances", .prompt = "Set the tolerances of faceting and of joining curves", .run = [] {
       // The dialog is made anew for each run, so its members start from the settings of that
       // moment.
       TolerancesDlg().DoModal();
     }}};
const Command kMachining{{.id = 33066,
                          .name = "Machining Preferences",
                          .prompt = "Set the programmed point and how arcs are output",
                          .run = [] { MachiningDlg().DoModal(); }}};
const Command kSimulation{{.id = 33157,
                           .name = "Simulation Settings",
                           .prompt = "Set the model, speed and accuracy of the simulation",
                           .run = [] { SimulationDlg().DoModal(); }}};
const Command kCommands{
    {.id = 33250, .name = "Command Preferences", .prompt = "Set how the drawing commands behave", .run = [] {
       CommandsDlg().DoModal();
     }}};

}  // namespace
