// Every paragraph of commands.txt is a case; it says there what is tried.
#include <QRegularExpression>

#include "CmdTargets/part/SamplePart.h"
#include "command/base/PickRig.h"
#include "command/cad/notation.h"
#include "support/check.h"
#include "support/files.h"

namespace {

constexpr int kUndo = 33163, kRedo = 33183, kSelectNone = 33033;
// The axes are perpendicular, of length 1 and right-handed, and none is parallel to a world axis,
// so a command that mixes up plane and world coordinates gives other curves here.
constexpr CoordFrame kTilted{{3, -2, 5}, {{0.8, 0, 0.6}, {0.36, 0.8, -0.48}, {-0.48, 0.6, 0.64}}};

QStringList Sorted(QStringList texts) {
  texts.sort();
  return texts;
}

struct Case {
  // The first line is the name; the others split at their first space into a keyword and the rest,
  // which may hold spaces itself.
  explicit Case(const QString &paragraph) {
    QStringList lines = paragraph.split('\n', Qt::SkipEmptyParts);
    name = lines.takeFirst();
    for (const QString &line : lines) Read(line.section(' ', 0, 0), line.section(' ', 1));
  }

  void Read(const QString &word, const QString &rest) {
    if (word == "have") return before.push_back(rest);
    if (word == "inch") return void(inch = true);
    if (word == "tolerance") return void(tolerance = rest.toDouble());
    if (word == "hookup") return void(hookup = rest.toDouble());
    if (word == "level") return void(level = true);
    if (word == "used") return void(used = rest.toInt());
    if (word == "works") return void(region = rest);
    // Several "do" lines add up to one sequence: "start 1; enter" and then "yes" give three steps.
    if (word == "do") return void(steps += rest.split("; "));
    if (word == "gives") return given.push_back(rest);
    if (word == "removes") return void(removed += rest.split(' '));
    if (word == "says") return said.push_back(rest);
    if (word == "shows") return shown.push_back(rest.toStdString());
    ADD_FAILURE() << "unknown: " << word.toStdString();
  }

  // The numbers in "removes" count the "have" lines from 1. With three of them and "removes 2",
  // the first and the third stay and join whatever "gives" lists. Sorted, as Bench::Objects is, so
  // that the order in the database doesn't matter.
  QStringList After() const {
    QStringList curves = given;
    for (int i = 0; i < before.size(); ++i) {
      if (!removed.contains(QString::number(i + 1))) curves.push_back(before[i]);
    }
    return Sorted(curves);
  }

  // Of the operation; empty without one.
  QString OldRegion() const { return used > 0 ? before[used - 1] : QString(); }

  QString name;
  QStringList before, steps, given, removed, said;
  Texts shown;
  // Empty is right only without an operation. With one, Bench::Region returns a curve or
  // "nothing", so a case that has "used" needs "works" too.
  QString region;
  int used = 0;  // 0 for none
  bool inch = false, level = false;
  // Unset leaves the document's own value, while a 0 in the case is really set.
  std::optional<double> tolerance, hookup;
};

// A program of its own for each try, looking at the construction plane from above.
struct Bench : PickRig {
  Bench(const Case &example, const CoordFrame &constructionPlane) : name(example.name), plane(constructionPlane) {
    // Has to come before the tolerances, which are stored by the unit mode in force.
    if (example.inch) doc.SetUnitMode(UnitMode::Inch);
    if (example.tolerance) doc.settings.partTol[doc.GetUnitMode()] = *example.tolerance;
    if (example.hookup) doc.settings.hookupTol[doc.GetUnitMode()] = *example.hookup;
    doc.GetConstructionGrid().frame = plane;
    view.MoveCamera([this](CViewport &camera) {
      // Looks down the plane's z axis with its y axis upwards, so a case looks the same in the
      // view whichever plane it is tried on.
      camera.SetFromLookAt({plane.origin + plane.axes.z * 100, plane.origin, plane.axes.y});
      camera.Zoom(camera.WorldLengthOfPixels(10));
    });
    // Added in the order of the case, since "used" picks its curve by that position below.
    for (const QString &curve : example.before) AddCurve(CurveOfText(curve, plane));
    if (example.used == 0) return;
    const MopRegions regions{doc.database.GetCurveAt(example.used - 1)->GetTrace()};
    operation = &doc.AddOperation(CutThrough("Slot", AddTool("flat:2", doc), {{}, {5, 0, 0}}, regions));
    madeFor = operation->regions->id;
    frame.RouteCommand(kSelectNone);
  }

  void Do(const QString &step) {
    const QString verb = step.section(' ', 0, 0), rest = step.section(' ', 1);
    if (verb == "start") return void(frame.RouteCommand(rest.toInt()));
    if (verb == "type" || verb == "write") return Enter(rest);
    if (verb == "enter") return Enter("");
    // Replaces the answers that are waiting, so this step has to precede the one that raises the
    // question.
    if (verb == "no" || verb == "yes") return void(application.answers = {verb == "no" ? Answer::No : Answer::Yes});
    const Vec3 at = ToWorld(plane, PointOfText(rest));
    if (verb == "click") return HoverAndClick(at);
    if (verb == "move") return Hover(view.WindowToViewPoint(at));
    if (verb == "ctrl") return HoverAndClick(at, Qt::ControlModifier);
    if (verb == "right") return RightClickAt(at);
    ADD_FAILURE() << "unknown step: " << step.toStdString();
  }
  // With its preview, of which ViewRig::Look saves a picture. To a command a triple click is a single one.
  void HoverAndClick(const Vec3 &at, Qt::KeyboardModifiers modifiers = {}) {
    const WindowPoint pixel = view.WindowToViewPoint(at);
    // Puts a second between clicks, so that two steps at one place don't pass for a double click.
    milliseconds += 1000;
    Hover(pixel);
    Look(name + ' ' + QString::number(++previews));
    ClickAt(at, modifiers);
    // Without a command running, further presses would belong to the selection, where they may
    // well have a meaning.
    if (Selects()) return;
    const QString before = History();
    // Qt reports a triple click as press, double click, press; ClickAt has sent the first. A
    // command that reacts to the others would write to the history.
    for (const QEvent::Type more : {QEvent::MouseButtonDblClick, QEvent::MouseButtonPress})
      Mouse(more, pixel, Qt::LeftButton, Qt::LeftButton);
    // Going on could end in a list that waits for the user.
    if (History() != before) throw std::logic_error("a command has taken a further press of a triple click");
  }

  // Returns how many undos it took, so that the caller can redo just as many.
  int UndoAll() {
    int changes = 0;
    for (; interaction.history.CanUndo(); ++changes) {
      // Set anew for each undo, whatever answers the steps or the undo before have left.
      application.answers = {Answer::Yes};
      frame.RouteCommand(kUndo);
    }
    return changes;
  }
  void Redo() {
    application.answers = {Answer::Yes};
    frame.RouteCommand(kRedo);
  }

  MopRegions AllCurves() const {
    MopRegions all;
    for (const MGraphic *curve : doc.database.GetObjects(kAllCurves)) all.push_back(curve->GetTrace());
    return all;
  }

  // Of the operation; empty without one.
  QString Region() const {
    if (!operation) return {};
    const bool hasOne = operation->regions && !operation->regions->traces.empty();
    return hasOne ? CurveText(*operation->regions->traces.front(), plane) : "nothing";
  }
  // Tells by the id whether the operation has been given other regions since the constructor noted
  // madeFor, even if their curves look alike.
  bool IsOutdated() const { return operation && operation->regions->id != madeFor; }

  // Written in coordinates of the plane, so the same expected texts hold for the level and the
  // tilted one.
  QStringList Objects() const {
    QStringList texts;
    for (const MGraphic *curve : doc.database.GetObjects(kAllCurves))
      texts.push_back(CurveText(*curve->GetTrace(), plane));
    for (const MGraphic *surface : doc.database.GetObjects(kAllSurfaces))
      texts.push_back(SurfaceText(*surface->GetMesh(), plane));
    return Sorted(texts);
  }

  const QString name;
  int previews = 0;
  const CoordFrame plane;
  MopRecord *operation = nullptr;
  ObjectId madeFor = 0;  // the regions while it is up to date
};

// Runs the steps on a fresh bench and compares three states with the case: after the steps, after
// undoing everything, and after redoing as many changes.
void CheckResultUndoAndRedo(const Case &example, const CoordFrame &plane) {
  Bench bench(example, plane);
  for (const QString &step : example.steps) bench.Do(step);
  EXPECT_EQ(bench.Objects(), example.After());
  for (const QString &text : example.said) EXPECT_TRUE(bench.History().contains(text)) << bench.History().toStdString();
  EXPECT_TRUE(bench.Selects()) << "a command still runs";
  // Messages have to match in number and order, while the history above need only contain the
  // texts.
  EXPECT_EQ(bench.application.TakeMessages(), example.shown);

  EXPECT_EQ(bench.Region(), example.region);
  // A region that stays as it was must not make the operation outdated, and one that changes must.
  EXPECT_EQ(bench.IsOutdated(), example.region != example.OldRegion());

  const MopRegions all = bench.AllCurves();
  // This operation uses the resulting curves, which undo may take away. After the redo it must
  // have all of them back, with none counted as lost.
  const MopRecord &later = bench.doc.AddOperation(CutThrough("Later", AddTool("flat:2", bench.doc), {{}, {5}}, all));
  int changes = bench.UndoAll();
  EXPECT_EQ(bench.Objects(), Sorted(example.before));
  EXPECT_EQ(bench.Region(), example.OldRegion());
  while (changes--) bench.Redo();
  EXPECT_EQ(bench.Objects(), example.After());
  EXPECT_EQ(bench.Region(), example.region);
  EXPECT_EQ(later.regions->traces, all);
  EXPECT_EQ(later.regions->lost, 0);
}

// Leaves the curves as the commands have them that had ended by then.
void CheckEscape(const Case &example, int steps, Bench &bench) {
  // The bench has been used by the checks before, so this brings back the curves the case starts
  // with.
  bench.UndoAll();
  bench.frame.RouteCommand(kSelectNone);
  QStringList curves = bench.Objects();
  for (const QString &step : example.steps.first(steps)) {
    bench.Do(step);
    // No command runs at this point, so what is there now must survive the escape. If the first
    // command ends at step 3 and the escape comes after step 5, the curves of step 3 are expected.
    if (bench.Selects()) curves = bench.Objects();
  }
  bench.Escape();
  EXPECT_EQ(bench.Objects(), curves);
  EXPECT_TRUE(bench.Selects());
}

void CheckNonsense(const Case &example, Bench &bench) {
  for (const QString &step : example.steps) {
    // A command must refuse this and go on waiting for the real input. Do treats "type" and
    // "write" alike; "write" is for lines that are not to be preceded by nonsense.
    if (step.startsWith("type")) bench.Enter("what?");
    bench.Do(step);
  }
  EXPECT_EQ(bench.Objects(), example.After());
}

// The cases below one heading, which is a paragraph of its own.
struct Chapter {
  QString heading;
  std::vector<Case> cases;
};

// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of
// Chapter.
void PrintTo(const Chapter &chapter, std::ostream *out) { *out << chapter.heading.toStdString(); }

std::vector<Chapter> AllChapters() {
  std::vector<Chapter> chapters;
  const QString text = QString::fromStdString(ReadFile(SourcePath("tests/command/cad/commands.txt")));
  for (const QString &paragraph : text.split("\n\n", Qt::SkipEmptyParts)) {
    if (paragraph.startsWith('#')) {
      // Further lines of a heading paragraph are dropped.
      chapters.push_back({paragraph.section('\n', 0, 0)});
    } else {
      // Needs a chapter to add to, so the text has to begin with a heading.
      chapters.back().cases.emplace_back(paragraph);
    }
  }
  // A heading with no cases below it would otherwise become a test that passes without trying
  // anything.
  std::erase_if(chapters, [](const Chapter &chapter) { return chapter.cases.empty(); });
  return chapters;
}

class CadCommands : public testing::TestWithParam<Chapter> {};

TEST_P(CadCommands, MakeWhatTheyShould) {
  for (const Case &example : GetParam().cases) {
    SCOPED_TRACE(example.name.toStdString());
    CheckResultUndoAndRedo(example, {});
    if (!example.level) CheckResultUndoAndRedo(example, kTilted);
    // Shared by the checks below to save setting up a program for each. CheckNonsense comes first
    // because it relies on the untouched state, whereas CheckEscape undoes what it finds.
    Bench bench(example, {});
    CheckNonsense(example, bench);
    // Breaks off after each step but the last: four steps give escapes after 1, 2 and 3.
    for (int steps = 1; steps < example.steps.size(); ++steps) CheckEscape(example, steps, bench);
  }
}

// GoogleTest allows only letters, digits and underscores here and wants the names unique: "# Trim,
// Extend" becomes "TrimExtend", so headings must differ in more than punctuation.
std::string NameOf(const testing::TestParamInfo<Chapter> &info) {
  return QString(info.param.heading).remove(QRegularExpression("[^A-Za-z0-9]")).toStdString();
}

INSTANTIATE_TEST_SUITE_P(, CadCommands, testing::ValuesIn(AllChapters()), NameOf);

}  // namespace
