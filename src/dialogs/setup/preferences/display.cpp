// The preferences that act at once: colours, display and lighting. OK and Cancel only close them.
#include <cmath>

#include "classlib/controls/ColorButton.h"
#include "classlib/controls/TrackBar.h"
#include "classlib/forms/CDialog.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"
#include "dialogs/OperationPage.h"
#include "dialogs/pictures/preferences.h"

namespace {

// The default action of the color buttons, also used where a changed setting needs nothing but a
// new picture.
void RepaintViews() { Doc().UpdateAllViews(HintRepaint); }

// The controls are bound to the settings themselves, so no OnOK is needed to store a color. The
// actions only tell the views, and for some colors the simulation, what to refresh.
class ColorsDlg : public CDialog<> {
 public:
  ColorsDlg() : CDialog(tr("Set Colors")) { SetHelpID(1253); }

 private:
  // Builds one row of label and color button. Colors for which a plain repaint is not enough pass
  // their own action.
  static Row Swatch(int id, const QString &label, RgbColor &color, const QString &caption = {},
                    Action then = RepaintViews) {
    return {Label(label), ColorButton(id, color).Caption(caption).Then(std::move(then))};
  }

  Group DescribeScreen() {
    // The background has its own hint, which carries the new color to the views; the grid and its
    // axes share another.
    const Action background = [this] { Doc().UpdateAllViews(HintBackgroundColor, s.backgroundColor); };
    const Action grid = [] { Doc().UpdateAllViews(HintGridColors); };
    const auto gradients = Combo::Numbered({tr("Top"), tr("Bottom"), tr("Right"), tr("Left"), tr("None")});
    return {tr("Screen"),
            {Swatch(1377, tr("Background Color"), s.backgroundColor, NumberedText(62127, "Set Background Color"),
                    background),
             {Label(tr("Screen Gradient")), Combo(1663, gradients, s.gradientBackground).Then(RepaintViews)},
             Swatch(1378, tr("Grid Color"), s.gridColor, NumberedText(62249, "Set Grid Color"), grid),
             Swatch(1383, tr("Grid X Axis Color"), s.gridXColor, {}, grid),
             Swatch(1384, tr("Grid Y Axis Color"), s.gridYColor, {}, grid),
             Swatch(1385, tr("Selection Color"), s.selectionColor),
             Swatch(1386, tr("New Layer Color"), s.layerColor),
             Swatch(1387, tr("New CS Color"), s.csColor)}};
  }

  Group DescribeToolpath() {
    // Plunge, approach and engage share one caption, and so do retract and departure.
    const QString engage = NumberedText(62237, "Set Engage Motions Color");
    const QString retract = NumberedText(62238, "Set Retract Motions Color");
    return {tr("Toolpath"),
            {Swatch(1372, tr("Cut Motion Color"), s.cutColor, NumberedText(62239, "Set Cut Motions Color")),
             Swatch(1380, tr("Plunge Color"), s.plungeColor, engage),
             Swatch(1379, tr("Approach Color"), s.approachColor, engage),
             Swatch(1373, tr("Engage Color"), s.engageColor, engage),
             Swatch(1375, tr("Retract Color"), s.retractColor, retract),
             Swatch(1381, tr("Departure Color"), s.departColor, retract),
             Swatch(1376, tr("Rapid Color"), s.rapidColor, NumberedText(62240, "Set Rapid Motions Color")),
             Swatch(1374, tr("Cut Arc Motion "), s.arcColor, NumberedText(62241, "Set Cut Arc Motions Color"))}};
  }

  Dialog Describe() override {
    // The simulation has to take over the new colors before the repaint, or the views would still
    // show its old ones. The shank, the stock and the cut stock need this, while flutes and holder
    // only repaint.
    const Action model = [] {
      Doc().simulation.SetSimulationColors();
      RepaintViews();
    };
    const QString ofTool = NumberedText(62126, "Set Tool Color");
    const Group tool{
        tr("Tool"),
        {Swatch(1370, tr("Tool Flutes Color"), s.flutesColor, ofTool),
         Swatch(1371, tr("Tool Shank Color"), s.toolColor, ofTool, model),
         Swatch(1382, tr("Tool Holder Color"), s.holderColor, NumberedText(62248, "Set Tool Holder Color"))}};
    const Group stock{
        tr("Stock"),
        {Swatch(1368, tr("Stock Color"), s.stockColor, NumberedText(62124, "Set Stock Color"), model),
         Swatch(1369, tr("Cut Stock Color"), s.cutStockColor, NumberedText(62125, "Set Cut Stock Color"), model)}};
    return {{{DescribeScreen()}, {DescribeToolpath()}, {tool, stock}}};
  }

  Settings &s = Doc().settings;
};

// The options write directly to the settings. The check boxes work on integer copies, which reach
// the settings only through Storing.
class DisplayDlg : public CDialog<OperationPage> {
 public:
  DisplayDlg() : CDialog(tr("Set Display Preferences")) { SetHelpID(1191); }

 private:
  static void Redisplay() {
    Doc().UpdateAllViews(HintPlacementChanged);
    RepaintViews();
  }

  // Wraps an action so that the settings are up to date when it runs. All four copies are written
  // whichever box was clicked, which changes nothing for the others. The action is captured by
  // value because the wrapper is called long after this function has returned.
  Action Storing(Action then) {
    return [this, then] {
      s.displayShadeWire = edges;
      s.dispCurveStart = starts;
      s.dispCurveArrow = arrows;
      s.doStockViewChange = swaps;
      then();
    };
  }

  // Applies the changed option at once instead of at the next switch of the stock mode: ticking it
  // hides the part's layers, clearing it brings them back. Outside the stock mode there is nothing
  // to swap.
  void SwapVisibilities() {
    StockMode &mode = Doc().stockMode;
    if (!mode.IsOn()) return;
    // Reads the setting and not the copy, so this has to run through Storing.
    if (s.doStockViewChange) {
      mode.HideLayersAndCsys();
    } else {
      mode.RestoreLayersAndCsys();
    }
    RepaintViews();
  }

  Dialog Describe() override {
    const Group wireframe{
        tr("Wireframe"),
        {{Option(1169, tr("Sharp Edges"), s.wireframeMode, WireframeMode::SharpEdges).Then(Redisplay)},
         {Option(1168, tr("All Edges"), s.wireframeMode, WireframeMode::AllEdges).Then(Redisplay)}},
        {Picture(1173, [this] { return kAllEdgesPictures.NumberOf(s.wireframeMode == WireframeMode::AllEdges); })}};
    const Group shading{
        tr("Shading"),
        {{Option(1167, tr("Smooth Shading"), s.displayMode, DisplayMode::Smooth).Then(Redisplay)},
         {Option(1166, tr("Flat Shading"), s.displayMode, DisplayMode::Flat).Then(Redisplay)},
         {Check(1272, tr("Display Silhouette Edges"), edges).Then(Storing(Redisplay))}},
        {Picture(1172, [this] { return kSmoothShadingPictures.NumberOf(s.displayMode == DisplayMode::Smooth); })}};
    const Group curves{tr("Curves"),
                       {{Check(1397, tr("Display Curve/Region Start Point"), starts).Then(Storing(RepaintViews))},
                        {Check(1398, tr("Display Curve/Region Direction Arrow"), arrows).Then(Storing(RepaintViews))}}};
    const Group general{
        tr("General"),
        {{Check(1319, tr("Automatically swap Stock and Part/Region visibilities"), swaps).Then(Storing([this] {
           SwapVisibilities();
         }))},
         {Check(1318, tr("Use Display List"), useDisplayList).Then(RepaintViews)}}};
    return {{{wireframe, shading, curves, general}}};
  }

  Settings &s = Doc().settings;
  std::int32_t edges = s.displayShadeWire, starts = s.dispCurveStart, arrows = s.dispCurveArrow,
               swaps = s.doStockViewChange;
  // Of this run. The picture is the same either way: the view always keeps its shapes on the graphics card.
  static inline std::int32_t useDisplayList = false;
};

// The views show a marker for the light as long as this object lives. The constructor turns it on
// and the destructor off, so it goes away however the dialog is closed.
class LightingDlg : public CDialog<> {
 public:
  LightingDlg() : CDialog(tr("Set Lighting Preferences")) {
    SetHelpID(1216);
    MarkLight(true);
  }
  ~LightingDlg() override { MarkLight(false); }

 private:
  static constexpr int kSteps = 10;

  static void MarkLight(bool shown) {
    CLumView::Get().lightMarker = shown;
    Doc().UpdateAllViews(HintLighting);
  }

  // Cut off, but 0.3 is 3.
  static std::int32_t Tenths(double share) {
    // The cast cuts towards zero, so 0.37 gives 3 and -0.37 gives -3. The tiny surplus is in the
    // factor and not added afterwards, so it pushes away from zero for both signs. Clamping first
    // keeps the result within -10 to 10.
    return static_cast<std::int32_t>(std::clamp(share, -1.0, 1.0) * (kSteps + 1e-9));
  }

  Dialog Describe() override {
    const Action shine = [this] { TakeIntensities(); }, aim = [this] { TakeDirection(); };
    const Group intensities{tr("Intensity"),
                            {{Label(tr("Ambient ")), TrackBar(1253, ambient, 0, kSteps).Then(shine)},
                             {Label(tr("Diffuse ")), TrackBar(1171, diffuse, 0, kSteps).Then(shine)},
                             {Label(tr("Specular ")), TrackBar(1172, specular, 0, kSteps).Then(shine)}}};
    const Group position{
        tr("Light Position"),
        {{Check(1274, tr("Position Light on Top "), onTop).Then(shine)},
         {Label(tr("Horizontal")), TrackBar(1256, right, -kSteps, kSteps).Marks({tr("Left"), tr("Right")}).Then(aim)},
         {Label(tr("Vertical")), TrackBar(1257, down, -kSteps, kSteps).Marks({tr("Above"), tr("Below")}).Then(aim)}}};
    return {{{intensities, position}}};
  }

  // With the light on top the direction is not used, so its sliders are off.
  void UpdateControls() override { Enable({right, down}, !onTop); }

  void TakeIntensities() {
    // The factor 1.0 forces a floating-point division; 7 / 10 in integers would be 0.
    s.lighting = {1.0 * ambient / kSteps, 1.0 * diffuse / kSteps, 1.0 * specular / kSteps};
    s.useLightVector = !onTop;
    Doc().UpdateAllViews(HintLighting);
  }

  // Treats the sliders as a point seen from the front on a sphere of radius 10 and adds the
  // missing height. With right at 6 and down at 0 the height is sqrt(100 - 36) = 8, and the
  // direction becomes (0.6, 0, 0.8).
  void TakeDirection() {
    // In the corners the sliders leave the sphere: 10 and 10 give 100 - 200. The limit of 0 keeps
    // the root valid and puts the light level with the picture plane.
    const double height = std::sqrt(std::max(0, kSteps * kSteps - right * right - down * down));
    // The slider counts downwards while y counts upwards, hence the minus sign.
    s.lightingVector = UnitOrZero({1.0 * right, 1.0 * -down, height});
    Doc().UpdateAllViews(HintLighting);
  }

  Settings &s = Doc().settings;
  // The box is the opposite of the setting, and TakeIntensities turns it round again when storing.
  std::int32_t onTop = !s.useLightVector;
  std::int32_t ambient = Tenths(s.lighting.ambient), diffuse = Tenths(s.lighting.diffuse),
               specular = Tenths(s.lighting.specular);
  // The stored direction has unit length, so a corner does not come back as it was set: 10 and 10
  // are stored as about 0.707 each and show as 7 and 7 the next time.
  std::int32_t right = Tenths(s.lightingVector.x), down = -Tenths(s.lightingVector.y);
};

const Command kColors{{.id = 33007,
                       .name = "Color Preferences",
                       .prompt = "Set the colors of screen, toolpath, tool and stock",
                       .run = [] { ColorsDlg().DoModal(); }}};
const Command kDisplay{
    {.id = 32877, .name = "Display Preferences", .prompt = "Set how the part and its curves are shown", .run = [] {
       DisplayDlg().DoModal();
     }}};
// The dialog is a temporary, so its destructor removes the light marker as soon as DoModal has
// returned.
const Command kLighting{{.id = 32941,
                         .name = "Lighting Preferences",
                         .prompt = "Set the strength and the position of the light",
                         .run = [] { LightingDlg().DoModal(); }}};

}  // namespace
