// What holds for every sheet of sheets.cpp and every control on it, whatever is added.
#include <QButtonGroup>
#include <QLineEdit>
#include <QRadioButton>
#include <QRegularExpression>
#include <QSet>
#include <span>

#include "cfiles/base/text/text.h"
#include "classlib/TestApplication.h"
#include "classlib/controls/NumberField.h"
#include "classlib/forms/PageTabs.h"
#include "classlib/steps.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/LongLabels.h"
#include "dialogs/Walk.h"
#include "dialogs/pictures/catalog.h"
#include "dialogs/sheets.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

// The fields that Save may write though nobody touched them, and the sheets where it may.
struct Written {
  // Fields are separated by a comma and a blank, sheets by a blank. Lists() splits them that way,
  // so another separator would make an entry match nothing.
  QString fields, sheets;
};

const QString kOnSurfaces =
    "ParallelFinishing ParallelHillMachining PlateauMachining PocketFinishing PencilTracing ValleyReMachining "
    "SpiralMachining RadialMachining CurveMachining Between2CurvesMachining ReversePostMilling";
const QString kWithDepths = "Facing Pocketing AdvancedPocketing Profiling AdvancedProfiling ReMachining Engraving";

// Entries add up: a sheet may stand in several, and a field is allowed as soon as one entry names
// both.
const Written kWritten[] = {
    // What was not set becomes what the page shows.
    {"cut givenZ, cut bottomZ",
     "HorizontalRoughing HorizontalReRoughing HorizontalFinishing FourthAxisParallelFinishing"},
    {"cut givenZ", kWithDepths},
    {"cut steepLimitAngle, cut maxIncludedAngle", "PencilTracing"},
    {"cut intol", "Engraving FourthAxisEngraving"},
    // One value for two fields.
    {"entry verticalApproachDistance, entry inAirType, entry extension, entry inAirApproachDistance",
     "HorizontalRoughing HorizontalReRoughing"},
    {"entry verticalApproachDistance", "HorizontalFinishing"},
    {"entry retractKind, entry departureDistance, entry retractSideLineLength, entry retractSideArcRadius",
     "HorizontalFinishing HorizontalHillMachining"},
    {"entry engageKind, entry approachMode, entry retractKind, entry departureDistance, entry departureMode, entry "
     "departureLineLength",
     "ThreadMilling"},
    {"cut steepLimitLength", "PencilTracing"},
    {"cut outtol", "FourthAxisEngraving"},
    // A lead without a length is none, and none has no measures.
    {"entry engageKind, entry engageRampLength, entry engageRampAngle, entry engageArcRadius, entry approachMode, "
     "entry approachOffset, entry retractKind, entry retractRampLength, entry retractRampAngle, entry "
     "retractArcRadius, entry departureMode, "
     "entry departureOffset",
     kOnSurfaces + " Engraving"},
    {"entry engageRampLength, entry engageRampAngle, entry engageArcRadius, entry approachMode, entry approachOffset, "
     "entry approachLineAngle, entry approachLineLength, entry retractRampLength, entry retractRampAngle, entry "
     "retractArcRadius, entry departureMode, "
     "entry departureLineAngle, entry departureLineLength",
     "AdvancedPocketing Profiling AdvancedProfiling"},
    {"entry inMaterialExitLength, entry inMaterialExitAngle, entry inMaterialExitRadius, entry "
     "inMaterialDepartureType, entry inMaterialDepartureAngle, entry inMaterialDepartureLength",
     "Facing Pocketing AdvancedPocketing ReMachining EntryExit"},
    // A switch is stored as 0 or 1, and a code that the page lacks as its first.
    {"cut useGivenZ, cut useBottomZ", "HorizontalFinishing"},
    {"cut zigOnly, cut pattern, cut useGivenZ", "FourthAxisParallelFinishing"},
    {"cut cutBothSides", "CurveMachining"},
    {"cut pattern", "PlateauMachining PocketFinishing Between2CurvesMachining"},
    {"hole cycleType, hole drillCycle", "Drilling"},
    {"hole cycleType, hole tapOption", "Tapping"},
    {"hole cycleType, hole boreCycle", "Boring ReverseBoring"}};

// The controls whose value does not come back, with the page that they are on. Nor need the spin of a grey field do
// anything; it is tried while its field is in use.
struct Unstored {
  std::string sheet;
  int page;  // among the innermost; -1 for any
  std::vector<int> ids;
  const char *reason;
};

const Unstored kUnstored[] = {
    {"AdvancedPocketing",
     -1,
     {1018, 1616, 1069, 1070, 1071, 1051, 1073, 1457, 1458},
     "compensation, direction and transfer stand on two pages, and what one of them has changed counts"},
    {"MachineSetup", 0, {1394}, "Specify only frees the fields; X or Y in them is shown as that axis"},
    {"DefineBounds", -1, {}, "it asks anew each time"},
    {"SparePages", -1, {}, "they are tied to no block"}};

using Shown = std::map<std::pair<int, int>, QString>;  // by page and place

// The parameter is the name of a sheet. Each test gets a new application, and blocks with the
// defaults of the sheet's type. The application is declared first because it must exist before any
// window.
class EverySheet : public testing::TestWithParam<std::string> {
 protected:
  int Open(Blocks &edited, const std::function<void(QDialog &)> &user, bool metric = true) {
    return RunModal([&] { return sheet.run(edited, {.metric = metric, .part = kSamplePart}); },
                    [&](QWidget &window) {
                      // Nothing looks at painted pixels here, and without painting the many
                      // openings go faster. Layout and visibility work as usual.
                      window.setUpdatesEnabled(false);
                      // Keyboard focus belongs to the active window, and several tests ask which
                      // control has it.
                      QApplication::setActiveWindow(&window);
                      QApplication::processEvents();
                      EXPECT_FALSE(dynamic_cast<CPropertySheet &>(window).LacksHelp());
                      user(dynamic_cast<QDialog &>(window));
                    });
  }

  static void OnEveryPage(QDialog &window, const std::function<void(int page)> &visit) {
    for (int page = 0; QWidget * widget : InnermostPages(window)) {
      SCOPED_TRACE(text_Format("page %d", page));
      // UsableControls sees only what is visible, so a page has to be brought to the front before
      // it is visited.
      PageTabs::Reveal(*widget);
      visit(page++);
    }
  }

  static void Save(QDialog &window) {
    QWidget *save = FindControl(window, kIdApply);
    // Some sheets have a Save button that can be pressed, others are simply accepted. Therefore a
    // saved sheet may end with kIdApply or with kIdOk. The ampersand that marks the Alt key is
    // dropped before the label is compared.
    if (save && save->isEnabled() && save->property("text").toString().remove('&') == "Save")
      return DoSteps(window, "press Save");
    window.accept();
  }

  bool MayWrite(const QString &field) const { return Lists(kWritten, field); }
  static bool Lists(std::span<const Written> all, const QString &field) {
    return std::ranges::any_of(all, [&](const Written &written) {
      // Whole entries are compared, not parts of the text: "cut givenZ" must not match a longer
      // name that begins with it.
      return written.sheets.split(' ').contains(GetParam().c_str()) && written.fields.split(", ").contains(field);
    });
  }

  bool IsStored(int page, const QWidget &control) const {
    return std::ranges::none_of(kUnstored, [&](const Unstored &entry) {
      return entry.sheet == GetParam() &&
             (entry.page < 0 || (entry.page == page && std::ranges::count(entry.ids, IdOf(control)) > 0));
    });
  }

  TestApplication application;
  const KnownSheet &sheet = KnownSheets().at(GetParam());
  Blocks blocks{sheet.type};
};

// Any positive numbers, and small codes.
void Scramble(Random &random, Blocks &blocks) {
  for (const char *name : {"cut", "entry", "hole", "holeaux", "rotate", "clearance"}) {
    // Fields are addressed by block and byte offset. The same range is run for all blocks, and the
    // answer of Set is ignored, since many offsets fit no field of the block. The first four bytes
    // are left alone.
    for (int offset = 4; offset < static_cast<int>(sizeof(MopCutParams)); offset += 4) {
      blocks.Set(text_Format("%s %d %d", name, offset, random.Int(0, 2)));
      // Seventeen digits after the point carry a double through text without loss, so the stored
      // bytes are exactly the number drawn.
      blocks.Set(text_Format("%s %d %.17e", name, offset, random.Magnitude(1e-5, 1e5)));  // doubles only
    }
  }
  // With y fixed at 1 the vector can't come near zero, so it always has a direction.
  blocks.machine.primaryAxis = UnitOrZero({random.Real(-1, 1), 1, random.Real(-1, 1)});
  blocks.machine.primaryCentre.y = blocks.machine.gageLength = random.Real(0, 1);
  // Bytes above 127 and two kinds of line end, all of which must come back from the text box
  // unaltered.
  blocks.comment = "\x81\r\n\n\xe9";
}

TEST_P(EverySheet, SaveWithoutATouchKeepsTheBytes) {
  // Its result has nothing to compare, so the test ends at once.
  if (GetParam() == "DefineBounds") return;  // it has an answer, and no record
  Random random;
  for (int trial = 0; trial < 2; ++trial) {
    // The first trial saves the defaults, the second blocks full of random numbers, as an old or
    // foreign operation might hold.
    if (trial > 0) Scramble(random, blocks);
    const Blocks before = blocks;
    const int outcome = Open(blocks, [](QDialog &window) {
      // Every page is shown though nothing is done there, because coming into view could already
      // change a value.
      OnEveryPage(window, [](int) {});
      Save(window);
    });
    ASSERT_TRUE(outcome == kIdOk || outcome == kIdApply);
    for (const QString &change : QString::fromStdString(blocks.ChangesSince(before)).split("; ", Qt::SkipEmptyParts)) {
      // The first two words of a change are the block and the field, such as "cut intol", which is
      // the form used in kWritten.
      EXPECT_TRUE(MayWrite(change.section(' ', 0, 1))) << change.toStdString();
    }
  }
}

// Nothing that is in view may be smaller than it needs, or share its Alt key.
void ExpectSoundPage(QWidget &window) {
  QSet<QKeySequence> keys;
  for (const QWidget *widget : window.findChildren<QWidget *>()) {
    const QString text = widget->property("text").toString();
    // The text of a line edit is its content, not a label, so neither its width nor an ampersand
    // in it says anything.
    if (!widget->isVisible() || text.isEmpty() || widget->inherits("QLineEdit")) continue;
    EXPECT_GE(widget->width(), widget->sizeHint().width()) << text.toStdString();
    // The visible part is smaller than the widget when a parent clips it or a neighbour lies over
    // it.
    EXPECT_EQ(widget->visibleRegion().boundingRect(), widget->rect()) << text.toStdString();
    // "&Save" gives Alt+S. A label without a mark gives an empty key, which is never put into the
    // set and so can't clash.
    const QKeySequence key = QKeySequence::mnemonic(text);
    EXPECT_FALSE(keys.contains(key)) << text.toStdString();
    if (!key.isEmpty()) keys.insert(key);
  }
  // The page must also have enough keys: 12 usable controls ask for 12 / 3 + 2 = 6, and from 21 on
  // it stays at 9.
  EXPECT_GE(keys.size(), std::min<qsizetype>(9, std::ssize(UsableControls(window)) / 3 + 2));
}

void ExpectSoundSheet(QDialog &window) {
  EXPECT_LE(window.sizeHint().height(), 720);
  for (QWidget *page : InnermostPages(window)) {
    PageTabs::Reveal(*page);
    // The layout of a page just revealed is settled by events, and sizes read before that would be
    // stale.
    QApplication::processEvents();
    ExpectSoundPage(window);
  }
}

TEST_P(EverySheet, FitsItsWindowAndCancelChangesNothing) {
  const Blocks before = blocks;
  // The first opening measures the sheet with its own labels. The second repeats that with the
  // long ones, then changes boxes and fields and cancels.
  Open(blocks, ExpectSoundSheet);
  LongLabels longLabels;
  QApplication::installTranslator(&longLabels);
  const auto user = [&](QDialog &window) {
    ExpectSoundSheet(window);
    OnEveryPage(window, [&](int) {
      for (QWidget *control : UsableControls(window)) {
        // Usability is asked again for each control, because the list was made before the clicks
        // and an earlier box may have hidden or greyed a later control.
        if (control->isEnabled() && control->isVisible() && control->inherits("QCheckBox")) DoStepOn(*control, "click");
        if (control->isEnabled() && control->isVisible() && IsNumberField(*control)) ChangeValue(*control, 3);
      }
    });
    DoSteps(window, "press Cancel");
  };
  EXPECT_EQ(Open(blocks, user), kIdCancel);
  // Covers both openings, so neither looking at the sheet nor the cancelled changes may have
  // reached the blocks.
  EXPECT_EQ(blocks.ChangesSince(before), "");
}

TEST_P(EverySheet, OpensWithItsChoicesMadeAndAFieldToTypeOver) {
  const auto user = [](QDialog &window) {
    const auto isField = [](const QWidget *control) { return control->inherits("QLineEdit"); };
    const auto *field = qobject_cast<QLineEdit *>(window.focusWidget());
    // Either the page in view has no edit at all, or one has the focus with its whole text
    // selected, so that typing replaces it.
    EXPECT_TRUE(std::ranges::none_of(UsableControls(window), isField) ||
                (field && field->selectedText() == field->text()));
    OnEveryPage(window, [&](int) {
      for (const QWidget *control : UsableControls(window)) {
        const auto *option = qobject_cast<const QRadioButton *>(control);
        // The message is put together only on failure, and then `option` is not null. Each radio
        // button must belong to a group.
        EXPECT_TRUE(!option || option->group()->checkedButton()) << option->text().toStdString();
      }
    });
    window.reject();
  };
  Open(blocks, user);
}

// Numbers into all fields, in another order of digits with each seed. What refuses them gets a 3.
void Fill(QDialog &window, char point, Random random) {
  for (QWidget *page : InnermostPages(window)) {
    PageTabs::Reveal(*page);
    for (QWidget *control : UsableControls(window)) {
      // Gives texts like "0.75" or "1,75". One is drawn for each control, also for those that
      // aren't fields. `random` is a copy, so both calls of the test get the same digits.
      const std::string text = text_Format("%d%c%d5", random.Int(0, 1), point, random.Int(1, 9));
      if (IsNumberField(*control)) DoStepOn(*control, "type", text);
    }
  }
}

TEST_P(EverySheet, ACommaIsAPoint) {
  Blocks typed[] = {blocks, blocks};
  const Random random;
  for (const char point : {'.', ','}) {
    // The comparison is the index: 0 for the point, 1 for the comma.
    Open(typed[point == ','], [&](QDialog &window) {
      Fill(window, point, random);
      // A refused save leaves the window open with the focus on the field at fault, which gets a 3
      // before the next try. The limit ends the loop if a field refuses that as well.
      for (int refused = 0; window.isVisible() && refused < 100; ++refused) {
        Save(window);
        if (window.isVisible()) DoStepOn(*window.focusWidget(), "type", "3");
      }
      EXPECT_FALSE(window.isVisible());
      window.reject();
    });
  }
  // The digits were the same, so any difference comes from reading the comma.
  EXPECT_EQ(typed[0].ChangesSince(typed[1]), "");
}

// One of 0.001 inch that becomes 0.1 spoils the part. What steps by more than 1 is an angle, and may go round.
void ExpectSoundStepDown(TestApplication &application, QWidget &arrows, const char *text) {
  QLineEdit &edit = dynamic_cast<NumberField &>(*arrows.parentWidget()).Edit();
  if (!edit.isEnabled()) return;
  DoStepOn(edit, "type", text);
  DoStepOn(arrows, "down");
  const double before = std::stod(text), after = edit.text().toDouble();
  // A message means that the field did not take the fraction, so there is no step to judge.
  const bool isWhole = !application.TakeMessages().empty();
  if (isWhole || std::abs(after - before) > 1) return;
  // From 0.001 an arrow may go to anything from 0 to 0.001, but neither below 0 nor up.
  EXPECT_TRUE(after >= 0 && after <= before) << IdOf(arrows) << ": " << text << " becomes " << after;
}

TEST_P(EverySheet, AnArrowDownTakesNoMoreThanTheValue) {
  // Both units are tried, as the size of a step may depend on them.
  for (const bool metric : {true, false}) {
    const auto user = [&](QDialog &window) {
      OnEveryPage(window, [&](int) {
        for (QWidget *control : UsableControls(window)) {
          // Leaves the arrows: the edit is itself a number field, and other controls have no
          // NumberField as parent.
          if (IsNumberField(*control) || !dynamic_cast<NumberField *>(control->parentWidget())) continue;
          for (const char *text : {"0.001", "0.02", "0.1"}) ExpectSoundStepDown(application, *control, text);
        }
      });
      window.reject();
    };
    Open(blocks, user, metric);
  }
}

// The fields that change no toolpath by themselves: a sum of two others, copies of others, a path.
const Written kUntried[] = {
    {"cut totalDepth", kWithDepths},
    {"entry verticalApproachCopy, entry inAirTypeCopy, entry extensionCopy, entry inAirApproachCopy",
     "HorizontalRoughing HorizontalReRoughing HorizontalFinishing"},
    {"cut outtol", "FourthAxisEngraving"},
    {"cut 472, cut 476, cut 480", "ReversePostMilling"}};

// Works through a sheet in rounds. Each opens it, finds what the round before has saved, and on every page makes one
// choice that is still to be made and changes every value that has not been changed yet.
class EveryControl : public EverySheet {
 protected:
  bool Round() {
    bool changed = false;
    const Blocks before = blocks;
    Open(blocks, [&](QDialog &window) {
      // Checked before anything is touched, so it compares what the last round stored with what
      // the new sheet reads.
      ExpectShown(window);
      // Unlike ||, this calls Work on each page even when an earlier one has changed something.
      OnEveryPage(window, [&](int page) { changed |= Work(window, page); });
      // Taken after the last page, since a change there may have altered values on pages already
      // visited, and before Save closes the sheet.
      expected = ShownIn(window);
      Save(window);
    });
    // ExpectRefusal has already taken the messages it provoked; what remains was raised by an
    // ordinary change.
    EXPECT_EQ(application.TakeMessages(), Texts{});
    for (const QString &change : QString::fromStdString(blocks.ChangesSince(before)).split("; ", Qt::SkipEmptyParts)) {
      // Gathers the fields over all rounds; ExpectRowsForAll looks for each of them at the end.
      stored.insert(change.section(' ', 0, 1));
    }
    return changed;
  }

  // In values.txt, where each shows what it does to the toolpath.
  void ExpectRowsForAll() const {
    const QString all = QString::fromStdString(ReadFile(SourcePath("tests/cfiles/strategies/values.txt")));
    // Keeps the paragraphs whose operation line has the name as a whole word, so "Profiling"
    // doesn't pick those of "AdvancedProfiling".
    const QStringList own =
        all.split("\n\n").filter(QRegularExpression("operation.*\\b" + QString(GetParam().c_str()) + "\\b"));
    for (const QString &field : stored) {
      const QRegularExpression tried(" : .*\\b" + field + " .* : ");
      // A sheet without any paragraph there passes altogether; otherwise each stored field needs a
      // row or an entry in kUntried.
      EXPECT_TRUE(own.isEmpty() || Lists(kUntried, field) || !own.filter(tried).isEmpty()) << field.toStdString();
    }
  }

  QSet<QString> stored;           // fields, such as "cut intol"
  std::map<int, int> neverTried;  // ids by place, of the controls that were usable at some time

 private:
  Shown ShownIn(QDialog &window) const {
    Shown shown;
    OnEveryPage(window, [&](int page) {
      for (const QWidget *control : UsableControls(window)) {
        // A spin beside a greyed field, and a value that is known not to return, would only give
        // false alarms in the next round.
        if (IsStored(page, *control) && IsInUse(*control)) shown[{page, PlaceOf(*control)}] = ShownValue(*control);
      }
    });
    return shown;
  }

  // Which proves that it was stored: the sheet knows nothing but the blocks.
  void ExpectShown(QDialog &window) const {
    Shown now = ShownIn(window);
    for (const auto &[key, value] : expected) {
      // A control that has disappeared yields an empty text here, and so differs from any value it
      // had before.
      EXPECT_EQ(now[key], value) << "page " << key.first << ", control " << IdOf(ControlAt(window, key.second));
    }
  }

  static bool IsInUse(const QWidget &control) {
    const auto *field = dynamic_cast<const NumberField *>(control.parentWidget());
    // Arrows can still be enabled while their edit is not, so the field decides. Controls outside
    // a number field count as in use.
    return !field || field->Edit().isEnabled();
  }

  bool Work(QDialog &window, int page) {
    bool changed = ChangeValues(window, page, false);
    // A choice is made only when the page has no untouched value left. New fields that it brings
    // up are filled at once, and later rounds check that all were stored.
    if (!changed && MakeChoice(window)) {
      ChangeValues(window, page, true);
      changed = true;
    }
    return changed;
  }

  // After a choice no length stays 0, which would undo it.
  bool ChangeValues(QDialog &window, int page, bool fillZeros) {
    bool changed = false;
    // The number drops by 3 before each use: 77, 74, 71 and so on. Neighbouring fields thus get
    // different values, and two that were swapped would be noticed.
    for (int number = 80; QWidget * control : UsableControls(window)) {
      if (const auto *picture = dynamic_cast<PictureView *>(control)) {
        EXPECT_TRUE(MachiningPicture(picture->number())) << IdOf(*control) << " shows " << picture->number();
      } else if (IsChoice(*control)) {
        // Noted as soon as it is seen; Choose takes it off the list when it is used.
        if (turns[PlaceOf(*control)] == 0 && IsStored(page, *control)) neverTried[PlaceOf(*control)] = IdOf(*control);
      } else if (control->inherits("QPushButton")) {
        // Buttons are tried once, and do not count as a change that calls for another round.
        if (turns[PlaceOf(*control)]++ == 0) ExpectHarmlessPick(window, *control);
      } else if (!control->inherits("QTabWidget") && IsInUse(*control)) {
        const bool first = turns[PlaceOf(*control)]++ == 0;
        // The refusal puts the old text back, so the change that follows starts from the original
        // value.
        if (first && IsNumberField(*control)) ExpectRefusal(window, *control);
        // A value is changed once in the whole test. The exception is a number that shows 0 after
        // a choice.
        if (!first && !(fillZeros && IsNumberField(*control) && ShownValue(*control) == "0")) continue;
        // Failing to change is an error only at the first try, and only for a control whose value
        // is stored.
        EXPECT_TRUE(ChangeValue(*control, number -= 3) || !first || !IsStored(page, *control)) << IdOf(*control);
        changed = true;
      }
    }
    return changed;
  }

  // From the end, since a choice mostly governs those after it. A box is clicked back when nothing else is left.
  bool MakeChoice(QDialog &window) {
    // The list holds for one choice only; after that other controls may be usable, which is why
    // the first success returns.
    const std::vector<QWidget *> controls = UsableControls(window);
    for (const bool again : {false, true}) {
      for (auto each = controls.rbegin(); each != controls.rend(); ++each) {
        if (IsChoice(**each) && Choose(**each, again)) return true;
      }
    }
    return false;
  }

  bool Choose(QWidget &control, bool again) {
    int &turn = turns[PlaceOf(control)];
    const int items = control.property("count").toInt();
    // A list is moved on once per item: with 3 items from item 1 it goes to 2, 0 and back to 1. A
    // radio button gets one click, a box one more in the second pass.
    if (turn >= (items > 0 ? items : 1 + (again && control.inherits("QCheckBox")))) return false;
    // A button that is already chosen keeps its turn, and gets its click in a later round when
    // another of its group has been chosen.
    if (control.inherits("QRadioButton") && ShownValue(control) == "true") return false;
    if (items > 0) {
      DoStepOn(control, "select", std::to_string((ShownValue(control).toInt() + 1) % items));
    } else {
      DoStepOn(control, "click");
    }
    neverTried.erase(PlaceOf(control));
    // The raised count is never 0, so this is always true.
    return ++turn;
  }

  void ExpectRefusal(QDialog &window, QWidget &field) {
    const std::string before = ShownValue(field).toStdString();
    // Could mean twelve or twelve thousand, so the sheet has to ask instead of taking either.
    DoStepOn(field, "type", "12,000");
    window.accept();
    // Acceptance must fail and leave the sheet open, with the focus back on this very field.
    ASSERT_TRUE(window.isVisible()) << IdOf(field);
    EXPECT_EQ(window.focusWidget(), &field);
    const Texts messages = application.TakeMessages();
    EXPECT_TRUE(!messages.empty() && messages.back().starts_with("Please enter a")) << IdOf(field);
    // Without the old text the field would go on blocking the sheet.
    DoStepOn(field, "type", before);
  }

  static void ExpectHarmlessPick(QDialog &window, QWidget &button) {
    auto *pickSheet = dynamic_cast<CPickPropertySheet *>(&window);
    // Other sheets have nothing to pick, and their buttons are not pressed.
    if (!pickSheet) return;
    const auto values = [&] {
      QStringList all;
      for (const QWidget *control : UsableControls(window)) all << ShownValue(*control);
      return all;
    };
    const QStringList before = values();
    DoStepOn(button, "click");
    EXPECT_TRUE(pickSheet->IsPicking());
    // The pick is called off but still carries a point, so a sheet that ignores the flag would
    // show 7, 8 or 9.
    pickSheet->FinishPick(false, {7, 8, 9});
    QApplication::processEvents();
    EXPECT_EQ(values(), before);
  }

  Shown expected;
  std::map<int, int> turns;  // by place
};

TEST_P(EveryControl, IsStoredAndRefusesThousands) {
  // Goes on until a round changes nothing. That last one is needed too, since it checks what the
  // round before has saved.
  while (Round() && !HasFailure()) {
  }
  // Rounds cut short by a failure leave controls untried, and reporting those would bury the real
  // cause.
  if (HasFailure()) return;
  for (const auto &[place, id] : neverTried) ADD_FAILURE() << "control " << id << " was never tried";
  ExpectRowsForAll();
}

auto AllSheets() {
  std::vector<std::string> names;
  for (const auto &[name, sheet] : KnownSheets()) {
    // All other known sheets are taken, so one added there is tested without a change here.
    if (name != "Pictures") names.push_back(name);
  }
  return testing::ValuesIn(names);
}

INSTANTIATE_TEST_SUITE_P(, EverySheet, AllSheets(), [](const auto &sheet) { return sheet.param; });
// The name of the sheet becomes the name of the test. EveryControl inherits the helpers of
// EverySheet but not its tests, so nothing runs twice.
INSTANTIATE_TEST_SUITE_P(, EveryControl, AllSheets(), [](const auto &sheet) { return sheet.param; });

}  // namespace
