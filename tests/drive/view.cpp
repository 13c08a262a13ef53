// The targets and read-outs of the 3D view.
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/view/CLumView.h"
#include "drive/targets.h"

namespace {

CLumView &View() {
  // Checked before Get, so that a program without the view fails the step with a message.
  Require(CLumView::Exists(), "this program has no 3D view");
  return CLumView::Get();
}

QList<double> NumbersIn(const QString &text, int count) {
  QList<double> numbers;
  for (const QString &word : text.split(',')) {
    bool isNumber = false;
    numbers << word.toDouble(&isNumber);
    Require(isNumber, "a point is (X,Y,Z) or (@X,Y)");
  }
  // The count is checked before PixelNamed indexes the list.
  Require(numbers.size() == count, "a point is (X,Y,Z) or (@X,Y)");
  return numbers;
}

QPoint PixelNamed(const QString &text) {
  const bool isPixel = text.startsWith('@');
  // The flag doubles as the number of characters to skip: "@10,20" becomes "10,20" with two
  // numbers, and a point in space keeps its full text with three.
  const QList<double> n = NumbersIn(text.mid(isPixel), isPixel ? 2 : 3);
  const ScreenPoint at = isPixel ? ScreenPoint{n[0], n[1]} : View().GetCamera().GetProjection()({n[0], n[1], n[2]});
  // The half pixel allows for the rounding below: in a view 800 wide, 799.5 would round to 800,
  // one past the last pixel.
  Require(at.x >= 0 && at.y >= 0 && at.x < View().width() - 0.5 && at.y < View().height() - 0.5,
          "the point is not in view");
  return {qRound(at.x), qRound(at.y)};
}

QPoint TakePixel(StepWords &words) {
  Require(words.StartsWith('('), "a point is missing");
  return PixelNamed(words.TakeEnclosed(')'));
}

QString Figures(const Vec3 &v) {
  // A tiny negative such as -0.00001 would print as -0.0000, and its sign would make equal
  // read-outs differ.
  return QString::asprintf(" %.4f %.4f %.4f", v.x, v.y, v.z).replace("-0.0000", "0.0000");
}

void PrintPixel(StepWords &words) {
  const QImage picture = ViewPicture();
  // The picture is in device pixels. At a ratio of 2 the point 10, 20 is read at 20, 40.
  const QColor color = picture.pixelColor(TakePixel(words) * picture.devicePixelRatio());
  Print(QString::asprintf("pixel %d,%d,%d", color.red(), color.green(), color.blue()));
}

void PrintCamera(StepWords &) {
  const CViewport &camera = View().GetCamera();
  Print("camera centre" + Figures(camera.GetEye()) + " towards" + Figures(camera.GetNormal()) + " up" +
        Figures(camera.GetLookAt().up) + QString::asprintf(" height %.4f", camera.GetWindowExtents().Height()));
}

void PrintUnder(StepWords &words) {
  const CViewport &camera = View().GetCamera();
  const QPoint at = TakePixel(words);
  const ConstructionGrid &grid = CLumDoc::Get().GetConstructionGrid();
  // The pixel is carried along the viewing direction onto the construction grid, and the point met
  // there is printed.
  Print("under" + Figures(grid.ProjectAlongDirection(camera.PointAt({at.x(), at.y()}), Along(camera.GetNormal()))));
}

void PrintPicture(StepWords &) {
  static QImage last;
  const QImage picture = ViewPicture();
  // The exchange stores the new picture and compares the previous one with it. The first call
  // compares with a null image and so says changed.
  const char *verdict = std::exchange(last, picture) == picture ? " (same)" : " (changed)";
  Print(QString::asprintf("picture %d %d%s", picture.width(), picture.height(), verdict));
}

const ReadOut kReadOuts[] = {
    {"pixel", PrintPixel}, {"camera", PrintCamera}, {"under", PrintUnder}, {"picture", PrintPicture}};

}  // namespace

Target FindPoint(const QString &text) {
  // Called only for its failure: a point can't be aimed at while a dialog blocks the main window.
  FreeMainWindow();
  return {&View(), PixelNamed(text)};
}

QImage ViewPicture() { return View().GetShownPicture(); }
