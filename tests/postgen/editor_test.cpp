/*
 * Drives the post editor's property sheet as a user would, on temporary definitions, and judges it
 * by the saved file, the program that QXPostC posts from it and the messages shown. Editor::Edit
 * opens a file, runs the sheet as a modal window and hands that window to a function or a string
 * of steps. Changes reach the file when the steps press Save, since the sheet is then closed past
 * its question. The walk through the controls relies on Select making the same choice for the same
 * number, when changing and when reading back.
 */
#include <sys/resource.h>

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QRegularExpression>
#include <QTabBar>
#include <QTextBrowser>
#include <QTreeWidget>
#include <csignal>
#include <set>

#include "classlib/TestApplication.h"
#include "classlib/help.h"
#include "classlib/steps.h"
#include "postgen/editor/CPPGPropertySheet.h"
#include "postgen/editor/fields.h"
#include "support/check.h"
#include "support/files.h"

namespace {

using User = std::function<void(QWidget &)>;

struct Editor : testing::Test {
  void Edit(const std::string &path, const User &user) {
    CPPGPropertySheet sheet(path, "");
    // A failed ASSERT leaves this function alone; the test that called it goes on.
    ASSERT_TRUE(sheet.OpenDefinition());
    sheet.FillPages();
    RunModal([&] { return sheet.DoModal(); },
             [&](QWidget &window) {
               user(window);
               sheet.done(kIdOk);  // without the question
             });
  }
  void Edit(const std::string &path, const std::string &steps) {
    Edit(path, [&](QWidget &window) { DoSteps(window, steps); });
  }
  static std::string CopyOf(const std::string &name) {
    return WriteTempFile(name + ".spm", ReadFile(SourcePath("data/Posts/" + name + ".spm")));
  }

  struct Generator : TestApplication {
    Generator() : TestApplication("QXPostGen") {}
    QString GetHelpFilePath() const override { return ProgramPath("Help/RIVEvod.chm").c_str(); }
  } application;
};

std::string Posted(const std::string &definition) {
  const Outcome outcome =
      RunProgram({ProgramPath("QXPostC"), definition, SourcePath("examples/plate.cls"), TempPath("plate.nc"), "x"});
  // The line break in front keeps a count such as 10 from passing as 0.
  EXPECT_NE(outcome.out.find("\n0 variables"), std::string::npos) << outcome.out;
  return ReadFile(TempPath("plate.nc"));
}

// The comments of the macros' lines, which are the only ones that survive.
std::set<std::string> MacroComments(const std::string &file) {
  std::set<std::string> comments;
  bool inMacro = false;
  // Latin-1 takes whatever byte comes, and the carriage returns go first so that endsWith sees the
  // last letter of a marker.
  for (const QString &line : QString::fromLatin1(file.c_str()).remove('\r').split('\n')) {
    if (inMacro && line.contains("//")) comments.insert(line.toStdString());
    // A marker has an underscore and no space: one ending in Start opens a macro, one in End
    // closes it, and another such line changes nothing.
    if (!line.contains(' ') && line.contains('_'))
      inMacro = line.endsWith("Start") || (inMacro && !line.endsWith("End"));
  }
  return comments;
}

TEST_F(Editor, AShippedDefinitionPostsTheSameAfterSaving) {
  for (const char *name : {"IsoMill-mm", "IsoMill-inch", "IsoMillRotary-mm"}) {
    const std::string path = CopyOf(name), shipped = ReadFile(path), program = Posted(path);
    const auto showAllAndSave = [](QWidget &window) {
      auto *tabs = window.findChild<QTabBar *>();
      for (int page = 0; page < tabs->count(); ++page) tabs->setCurrentIndex(page);
      // Looking at the pages must not count as a change.
      EXPECT_FALSE(FindControl(window, kIdOk)->isEnabled());
      // The second click takes back the first, yet leaves something for Save to do.
      DoSteps(window, "tab General; click 1021; click 1021; press Save");
    };
    Edit(path, showAllAndSave);
    const std::string saved = ReadFile(path);
    // The editor writes the file in its own form; what must stay the same is the posted program
    // and the macros' comments.
    EXPECT_NE(saved, shipped);
    EXPECT_EQ(Posted(path), program) << name;
    EXPECT_FALSE(MacroComments(shipped).empty());
    EXPECT_EQ(MacroComments(saved), MacroComments(shipped));
    Edit(path, showAllAndSave);
    // Saved once more, its own form must not change by a byte.
    EXPECT_EQ(ReadFile(path), saved);
  }
}

QString StateOf(const QWidget &control) {
  const QVariant checked = control.property("checked"), lines = control.property("plainText");
  // Buttons have a text besides their checked state, so checked is asked first. A widget with none
  // of the three gives an empty string.
  return (checked.isValid() ? checked : lines.isValid() ? lines : control.property("text")).toString().trimmed();
}

// False for a control that holds no value, or can't be changed now.
bool Change(QWidget &window, QWidget &control, int id) {
  const std::string target = std::to_string(id);
  if (!control.isEnabled() || control.property("readOnly").toBool()) return false;
  if (auto *box = qobject_cast<QPlainTextEdit *>(&control)) {
    box->insertPlainText(QString("M%1 // \u00C4\n").arg(id));
  } else if (qobject_cast<QLineEdit *>(&control)) {
    // 6 where 7 stands already, so the text differs afterwards.
    DoSteps(window, "type " + target + (StateOf(control) == "7" ? " 6" : " 7"));
  } else if (control.property("checkable").toBool() &&
             !(qobject_cast<QRadioButton *>(&control) && StateOf(control) == "true")) {
    DoSteps(window, "click " + target);
  } else {
    return false;
  }
  return true;
}

// One choice of each list of the page, by a number that runs through all; false when it is beyond them.
bool Select(QWidget &page, int number) {
  // The number is split as if the lists were its digits. With lists of 3 and 4 entries, 7 selects
  // entry 7 % 3 = 1 of the first and, from the 2 left over, entry 2 of the second; 12 leaves 1 at
  // the end and gives false. Without lists 0 alone is accepted. A list must not be empty, since
  // its count divides.
  for (auto *combo : page.findChildren<QComboBox *>()) {
    combo->setCurrentIndex(number % combo->count());
    number /= combo->count();
  }
  for (auto *list : page.findChildren<QTreeWidget *>()) {
    if (list->columnCount() > 1) continue;
    list->setCurrentItem(list->topLevelItem(number % list->topLevelItemCount()));
    number /= list->topLevelItemCount();
  }
  return number == 0;
}

struct Setting {
  int page, selection, id;
  QString state;
};

// Changes every control, saving after each, and gives what they show in the end.
std::vector<Setting> ChangeAll(QWidget &window, const std::string &path) {
  std::vector<Setting> settings;
  auto &tabs = *window.findChild<QTabWidget *>();
  for (int page = 0; page < tabs.count(); ++page) {
    tabs.setCurrentIndex(page);
    // By selection and control id. States are read when the page is done, since a later click may
    // still alter an earlier control, as radio buttons of one group do.
    std::map<std::pair<int, int>, QWidget *> changed;
    for (int selection = 0; Select(*tabs.currentWidget(), selection); ++selection) {
      for (QWidget *control : tabs.currentWidget()->findChildren<QWidget *>()) {
        const int id = control->property(kControlIdProperty).toInt();
        // These are changed again for each choice in the lists; the rest are changed at selection
        // 0 alone.
        const bool followsLists = id == 1052 || id == 1054 || id == 1056 || id == 1112 || id == 1140;
        const std::string before = ReadFile(path);
        // Change stands last because it already alters the control when asked. An id of 0 means
        // that the widget has no such property.
        if (id == 0 || (selection > 0 && !followsLists) || !Change(window, *control, id)) continue;
        DoSteps(window, "press Save");
        EXPECT_NE(ReadFile(path), before) << tabs.tabText(page).toStdString() << ' ' << id;
        changed[{selection, id}] = control;
      }
    }
    for (const auto &[key, control] : changed) {
      // The loop above ended with a number beyond the last choice, which still moved the lists, so
      // they have to be set again.
      Select(*tabs.currentWidget(), key.first);
      settings.push_back({page, key.first, key.second, StateOf(*control)});
    }
  }
  return settings;
}

// Left out, since they are grey: the codes of the compensation, which the macros of "Tool Change" have replaced.
TEST_F(Editor, EveryControlReachesTheFileAndComesBack) {
  const std::string path = CopyOf("IsoMill-mm");
  std::vector<Setting> settings;
  Edit(path, [&](QWidget &window) { settings = ChangeAll(window, path); });
  EXPECT_EQ(application.TakeMessages(), Texts{});
  EXPECT_GT(settings.size(), 160u);
  // A new sheet reads the file again, so these states come from what was saved.
  Edit(path, [&](QWidget &window) {
    auto &tabs = *window.findChild<QTabWidget *>();
    for (const Setting &setting : settings) {
      tabs.setCurrentIndex(setting.page);
      Select(*tabs.currentWidget(), setting.selection);
      EXPECT_EQ(StateOf(*FindControl(window, setting.id)), setting.state) << setting.page << ' ' << setting.id;
    }
  });
}

TEST_F(Editor, AUsersChangesShowInSampleAndProgram) {
  const std::string path = CopyOf("IsoMill-mm");
  Edit(path, [](QWidget &window) {
    DoSteps(window, "click 1004; type 1008 5; type 1017 10; tab Motion; type 1051 4; click 1167");
    EXPECT_EQ(TextOf(window, 1103), "G01 X0.0123 Y0.0500 Z0.0000");
    DoSteps(window, "tab Start / End");
    static_cast<QPlainTextEdit *>(FindControl(window, 1002))->insertPlainText("M01\n");
    DoSteps(window, "press Save");
  });
  const QString program = QString::fromStdString(Posted(path));
  for (const char *pattern : {"\nN15 ", "\nN20 ", " X-?\\d+\\.\\d{4} ", "\nM01\r"}) {
    EXPECT_TRUE(program.contains(QRegularExpression(pattern))) << pattern << '\n' << program.toStdString();
  }
}

TEST_F(Editor, UndoTakesAnInsertedNameWithoutWhatWasTypedBefore) {
  QLineEdit line;
  QPlainTextEdit box;
  for (QWidget *edit : {static_cast<QWidget *>(&line), static_cast<QWidget *>(&box)}) {
    const auto type = [&](const QString &letter) {
      QKeyEvent event(QEvent::KeyPress, 0, Qt::NoModifier, letter);
      QApplication::sendEvent(edit, &event);
    };
    type("G");
    type("1");
    InsertIntoEdit("[NEXT_X]", *edit);
    // The first undo takes away the inserted name alone, the second both typed letters together.
    for (const char *left : {"G1", ""}) {
      QMetaObject::invokeMethod(edit, "undo");
      EXPECT_EQ(TextOfEdit(*edit), left) << edit->metaObject()->className();
    }
  }
}

TEST_F(Editor, EveryPageHasItsHelp) {
  // Pages that share a place would leave the set smaller than the number of tabs.
  std::set<QUrl> places;
  Edit(CopyOf("IsoMill-mm"), [&](QWidget &window) {
    auto *tabs = window.findChild<QTabBar *>();
    for (int page = 0; page < tabs->count(); ++page) {
      tabs->setCurrentIndex(page);
      DoSteps(window, "press Help");
      places.insert(window.findChild<QTextBrowser *>()->source());
    }
    EXPECT_EQ(std::ssize(places), tabs->count());
  });
  for (const int dialog : {132, 158}) EXPECT_TRUE(HasHelp(application.GetHelpFilePath(), dialog)) << dialog;
  EXPECT_EQ(application.TakeMessages(), Texts{});
}

TEST_F(Editor, AFailedWriteKeepsTheFileAndTheChanges) {
  const std::string path = CopyOf("IsoMill-mm"), before = ReadFile(path);
  Edit(path, [&](QWidget &window) {
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // The soft limit alone goes down to 100 bytes; the hard one stays, or the old limit could not
    // be put back.
    const rlimit full{100, limit.rlim_max};
    // SIGXFSZ would end the process by default; ignored, it lets the write fail with an error.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    DoSteps(window, "type 1002 tap; press Save");
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, handler);
    DoSteps(window, "type 1025 //; press Save");
    EXPECT_TRUE(FindControl(window, kIdOk)->isEnabled());
    EXPECT_EQ(TextOf(window, 1002), "tap");
  });
  EXPECT_EQ(application.TakeMessages(),
            (Texts{"Writing error!!\n" + path, "Only a macro may hold \"//\". Please change this text: //"}));
  EXPECT_EQ(ReadFile(path), before);
}

TEST_F(Editor, SaysWhatIsWrongWithAFile) {
  const std::string good = ReadFile(SourcePath("data/Posts/IsoMill-mm.spm"));
  const std::string old =
      QString(good.c_str()).replace(QRegularExpression("_Version = 3"), "_Version = 2").toStdString();
  // A text that is no definition is refused, one without its end opens with a warning, and an
  // older version stays shut when the answer is No.
  const struct {
    std::string text, message;
    Answer answer;
    bool opens;
  } cases[] = {{"G0 X0\n", "   is Broken", Answer::Ok, false},
               {good.substr(0, good.find("END_ProgramCodeEnd")), "   is incomplete.", Answer::Ok, true},
               {old, "Version Information\nFile Version : 2.00\nQXPost Version : 3.00\nDefault", Answer::No, false}};
  for (const auto &[text, message, answer, opens] : cases) {
    // Yes waits behind the first answer, so a refusal can't come from a later question.
    application.answers = {answer, Answer::Yes};
    EXPECT_EQ(CPPGPropertySheet(WriteTempFile("x.spm", text), "").OpenDefinition(), opens) << message;
    EXPECT_NE(application.TakeMessages().at(0).find(message), std::string::npos) << message;
  }
}

}  // namespace
