// Texts as closed curves in the construction plane, in the font, style and height of the text bar. Outlines run
// counter-clockwise there and the holes in them clockwise, so that a new profile cuts the letters out.
#include "Interfaces/FONTInterface.h"
#include "command/cad/DrawingCommand.h"
#include "cppfiles/frame/CMainFrame.h"

namespace {

FontTextParams ReadTextBar() {
  using enum TextAttachment;
  // The number of the bar's alignment is the index into this table, so a new alignment needs its
  // entry at the same place.
  constexpr TextAttachment kAttachments[] = {BottomLeft, TopLeft, TopRight, BottomRight};  // as TextAlignment has them
  const TextBarSettings bar = CMainFrame::Get().textBar.ReadSettings();
  return {.layoutMode = TextLayout::Box,
          .faceName = bar.faceName.toStdString(),
          .bold = bar.bold,
          .italic = bar.italic,
          .textHeight = bar.height,
          .wrapWidth = 0,
          .attachment = kAttachments[int(bar.alignment)]};
}

class TextCommand : public DrawingCommand {
  void Begin() override {
    CMainFrame::Get().ShowTextBar();
    liveFeedback = true;
    SetSteps({{.prompt = {62523, "Enter text string"},
               .message = kInvalidValue,
               .inputMode = InputMode::Text,
               .takesPoints = false},
              PointStep({62524, "Enter start point of text"})});
  }

  void OnInput(CommandInput input) override {
    if (IsLastStep()) return DrawingCommand::OnInput(input);
    // SetText runs for typed input alone. When it fails, the step shows its error and goes on
    // asking for a text.
    if (input != CommandInput::Typed || SetText(GetCommandLineInput().text) != Status::Ok) return ShowStepError();
    Advance();
  }

  // Makes the outlines once, when the text is entered; feedback and Build then just move them. The
  // old contours are cleared after the steps that can return an error, so a refused text leaves
  // them whole.
  Status SetText(const QString &text) {
    TraceList curves;
    const FontTextParams params = ReadTextBar();
    const WideString letters(text.toStdU16String());
    // Written as a negation so that a height that is not a number is refused along with zero and
    // negative ones.
    if (!(params.textHeight > 0)) return Status::BadArgument;
    QX_TRY(FONTInterface_TextToCurves(params, letters, curves));
    // Letters that the font lacks lead to a message, not to an error, and the command goes on with
    // the curves it got.
    const std::u16string missing = FONTInterface_FindMissingLetters(params, letters);
    if (!missing.empty()) ShowMessage("The font has no " + QString::fromStdU16String(missing));
    contours.clear();
    for (const TraceListNode &curve : curves) {
      std::vector<Vec3> &contour = contours.emplace_back();
      for (const TracePoint &point : *curve.trace) contour.push_back(point.position);
      // Outlines and holes are turned alike, so they still run opposite to each other.
      std::ranges::reverse(contour);
    }
    return Status::Ok;
  }

  // Moves a copy, so the same contours can be placed again at the next position. With the start at
  // (10, 5) in the plane, a contour point (2, 3) goes to (12, 8) there and then to world
  // coordinates.
  std::vector<std::vector<Vec3>> ContoursAt(const Vec3 &place) const {
    const Vec3 start = InPlane(place);
    std::vector<std::vector<Vec3>> placed = contours;
    for (std::vector<Vec3> &contour : placed) {
      for (Vec3 &point : contour) point = FromPlane(start + point);
    }
    return placed;
  }

  Status Build(Points p, TraceList &curves) const override {
    for (const std::vector<Vec3> &contour : ContoursAt(p[0])) QX_TRY(Add(trace_MakePolyline(contour), curves));
    return Status::Ok;
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    // The text step takes no points, so given[0] is the start point.
    if (IsLastStep()) band.polylines = ContoursAt(given[0]);
  }

  std::vector<std::vector<Vec3>> contours;  // in the plane's coordinates, about its origin
};

const Command kText = Declare<TextCommand>({.id = 33218, .name = "Text", .prompt = "True Type Font Text"});

}  // namespace
