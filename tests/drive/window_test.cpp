// What takes more than one run of the program, or a script that is made up.
#include <gmock/gmock.h>

#include <filesystem>

#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// Every test starts from a newly milled part and drives the program with scripts. The part and the
// settings file keep the same paths for the whole test, so what one Drive call leaves in them is
// what the next call finds.
class Window : public testing::Test {
 protected:
  void SetUp() override {
    // A fatal failure in SetUp makes the framework skip the test's body, so no script runs on a
    // part that was never made.
    ASSERT_EQ(RunProgram({ProgramPath("lab"), "mill", SourcePath("tests/drive/window/three.job"), part}).exitCode, 0);
  }

  // Runs one script from start to exit and gives back what it printed. A nonzero exit code is
  // recorded with both output streams but does not end the test, so the caller's own checks still
  // run on whatever was printed.
  std::string Drive(const std::string &script, const std::string &option = "--strict") {
    WriteTempFile("script", script);
    // The folder is changed for the child alone. Scripts can therefore use names such as ./out.cls
    // or posts, and they resolve in the test's folder.
    const Outcome outcome = RunProgram({"env", "-C", TempPath(""), ProgramPath("drive"), option, "--settings",
                                        TempPath("settings"), TempPath("script"), part},
                                       environment);
    EXPECT_EQ(outcome.exitCode, 0) << outcome.out << outcome.err;
    return outcome.out;
  }

  const std::string part = TempPath("part.qxp");
  // Not const, because a test may add lines. They must be added before the Drive call that needs
  // them.
  std::vector<std::string> environment{"TMPDIR=" + TempPath("")};
};

// The first run changes things and exits, the second only prints. The line break in "entry CAD
// Tools\n" matters: it shows that no "(chosen)" follows, so this bar is off while the Text Bar is
// on.
TEST_F(Window, BarsAndSnapsAreAsTheyWereLeft) {
  Drive("menu Bars > CAD Tools\nmenu Bars > Text Bar\nclick 59149\ntab Stock\n");
  const std::string shown = Drive("print menu Bars\nprint 59149\nprint 33001\n");
  EXPECT_THAT(shown, HasSubstr("entry CAD Tools\n"));
  EXPECT_THAT(shown, HasSubstr("entry Text Bar (chosen)\n"));
  EXPECT_THAT(shown, HasSubstr("59149 Quad Point Snap (chosen)\n"));
}

TEST_F(Window, FitsOnASmallScreenTheFirstTime) {
  const std::string screen = R"({"screens": [{"width": 1366, "height": 768, "logicalDpi": 96, "logicalBaseDpi": 96}]})";
  // Qt's offscreen platform reads its screens from this file, so the size does not depend on the
  // computer that runs the test.
  environment.push_back("QT_QPA_PLATFORM=offscreen:configfile=" + WriteTempFile("screen.json", screen));
  // Compares the whole output, so an extra line, such as a warning, fails as well. No earlier run
  // has left settings here.
  EXPECT_EQ(Drive("print picture\n"), "picture 938 608 (changed)\nexit 0\n");
}

TEST_F(Window, TheProgramHasTheOrderOfTheTree) {
  // Drags the profiling onto the root of the tree, then writes the program as CL text.
  Drive(
      "setting PostInteractively 0\ntab MOps\ndrag [2 1/2 Axis Profiling] to [Machining Operations]\nclick [Machining "
      "Operations]\n"
      "command 61471\npress Yes\ntype 1175 ./out.cls\ndouble [APT CLS]\n");  // the facing was made for other stock
  const std::string program = ReadFile(TempPath("out.cls"));
  // Must hold before the positions are compared: find gives npos, the largest value, for a missing
  // word, and the comparison below would then pass without any facing.
  ASSERT_THAT(program, HasSubstr("Facing"));
  EXPECT_LT(program.find("Profiling"), program.find("Facing"));
}

// CL text is only for who chooses it, or has nothing else.
TEST_F(Window, AProgramOfAnOwnPostGoesIntoTheFileOfAMachine) {
  // One folder gets a post under a name of its own, the other stays empty, which leaves only the
  // built-in choice.
  std::filesystem::create_directories(TempPath("posts"));
  std::filesystem::create_directory(TempPath("empty"));
  WriteTempFile("posts/MyMill.spm", ReadFile(SourcePath("data/Posts/IsoMill-mm.spm")));
  // Makes the steps that pick a folder, open the output dialog and print two of its fields. The
  // dialog is still open afterwards, so the caller has to add the steps that close it.
  const auto choose = [](const std::string &folder) {
    return "menu Set Post-Processors Folder\nfile " + folder + "\ncommand 61471\nprint 1173\nprint 1175\n";
  };
  const std::string output = "setting PostInteractively 0\nsetting OutputFolder " + TempPath("") + "\n";
  const std::string without = Drive(output + choose("empty") + "press Cancel\n");
  EXPECT_THAT(without, AllOf(HasSubstr("1173 APT CLS\n"), HasSubstr("/part.cls\n")));
  // Field 1175 is printed three times: as the dialog opens, after the change to APT CLS, and after
  // the change back. The expected names are therefore part.nc, part.cls, part.nc, which shows that
  // the ending follows the chosen post both ways.
  const std::string own =
      Drive(output + choose("posts") +
            "click [APT CLS]\nprint 1175\nclick [MyMill]\nprint 1175\npress OK\nexpect submitted\n");
  EXPECT_THAT(own, HasSubstr("1173 MyMill\n1175 " + TempPath("part.nc") + "\n1175 " + TempPath("part.cls") + "\n1175 " +
                             TempPath("part.nc") + "\n"));
  // G21 selects millimetres in G-code, so the file on disk really came through the copied post.
  EXPECT_THAT(ReadFile(TempPath("part.nc")), HasSubstr("G21"));
  // Back in the shipped folder, whose first post is for inches.
  const std::string back = Drive(output + choose(SourcePath("data/Posts")) + "press Cancel\n");
  EXPECT_THAT(back, HasSubstr("1173 IsoMill-mm\n"));
}

// Each picture against the one before.
TEST_F(Window, TheCutStockStaysInTheViewAndIsComparedAtOnce) {
  // The five pictures in turn: the first has none before it and counts as changed, the simulation
  // changes it, going to the Stock tab does not, the comparison does while it is still busy, and
  // so does closing it with OK.
  const std::string said = Drive(
      "tab MOps\nclick [Machining Operations]\nprint picture\nmenu Simulate To End\nprint picture\ntab MOps\n"
      "tab Stock\nprint picture\nmenu Compare Part/Stock Models\nbusy print picture\nbusy press OK\nprint picture\n");
  // The size is part of every expected line, so a view that was resized on the way would fail too.
  const std::string before = "picture 856 644 ", changed = before + "(changed)\n", same = before + "(same)\n";
  EXPECT_EQ(said, changed + changed + same + changed + changed + "exit 0\n");
}

TEST_F(Window, TheOpenDialogShowsThePictureOfASavedPart) {
  EXPECT_THAT(Drive("key Ctrl+S\nmenu Open\nclick [part.qxp]\nprint 1655\n"), Not(HasSubstr("Preview not available")));
  // The script itself, which Drive has just written to the same folder, serves as a file that is
  // no part.
  EXPECT_THAT(Drive("menu Open\nclick [script]\nprint 1655\n", "--keep-going"), HasSubstr("Preview not available"));
}

TEST_F(Window, TheOpenDialogListsNamesOfAnOlderSystem) {
  // E4 is ä in Latin-1 and not valid UTF-8 at this place. The dialog and the File menu must still
  // show the name, and opening must find the file by its real bytes.
  WriteTempFile("Geh\xE4use.qxp", ReadFile(part));
  EXPECT_THAT(Drive("command 57600\nmenu Open\nselect 1656 \"Gehäuse.qxp\"\nprint part\nprint menu File\n"),
              AllOf(HasSubstr("part mm surfaces 1 "), HasSubstr("Gehäuse.qxp")));
}

// Under the address sanitizer there is no such limit.
#ifndef __SANITIZE_ADDRESS__
TEST_F(Window, WithoutMemoryThePartIsStillShownAndSaved) {
  // The tiny distance asks for far more path than the limit allows. After the message the script
  // goes on to use the same program, so the failure must leave it working.
  const std::string script = WriteTempFile("script",
                                           "menu Parallel Finishing\nclick \"Distance\"\ntype 1063 0.0002\npress "
                                           "Generate\nexpect Out of dynamic memory\ncommand 59600\nshot view view.png\n"
                                           "command 57603\nprint part\n");
  // The limit is in units of 1024 bytes, about 1 GB of address space, and is inherited through
  // exec. The word "sh" after the command only fills $0; the arguments of "$@" begin with env.
  const Outcome outcome = RunProgram({"sh", "-c", "ulimit -v 1000000; exec \"$@\"", "sh", "env", "-C", TempPath(""),
                                      ProgramPath("drive"), "--settings", TempPath("settings"), script, part},
                                     {"TMPDIR=" + TempPath("")});
  EXPECT_EQ(outcome.exitCode, 0) << outcome.out << outcome.err;
  // This run has no limit and reads the part that the limited run saved.
  EXPECT_THAT(Drive("print part\n"), HasSubstr("part mm surfaces 1 "));
}
#endif

// Makes up script lines without looking at the program. Rows or buttons they name may not exist at
// that moment, so the script has to run with --keep-going.
class Monkey {
 public:
  // Gives one or more lines without a final line break, which the caller adds. Of the twelve
  // numbers 7 to 11 fall to the default, so plain actions make up five twelfths.
  std::string Steps() {
    switch (random.Int(0, 11)) {
      case 0: return "tab " + OneOf({"Geom", "Tools", "MOps", "MOps", "Stock"});
      case 1:
        return "right " + Row() + "\nmenu " + OneOf({"Cut", "Copy", "Paste", "Generate", "Edit", "Simulate"}) + kLeave;
      case 2: return "double " + Row() + "\npress " + OneOf({"OK", "Generate", "Save", "Cancel"}) + kLeave;
      case 3: return "type " + Row() + ' ' + OneOf({"A", "B", "A0"});
      case 4: return "command " + OneOf({"32917", "121", "61465"}) + "\nbusy " + Act() + "\nbusy " + Act() + kLeave;
      case 5: return "menu " + OneOf({"Profiling", "Facing", "Part Box Stock"}) + "\npress Generate\npress OK" + kLeave;
      case 6:
        return "command " + OneOf({"33163", "33183", "33032", "33033", "61463", "61466", "32891", "59600", "59600"});
      default: return Act() + "\npress " + OneOf({"Yes", "No"});
    }
  }

  // Answers a question that may have come up and leaves a dialog that may be open, so the next
  // steps are less likely to be stuck. It begins with a line break because it is appended to a
  // step.
  static constexpr char kLeave[] = "\npress Yes\nkey Escape";

 private:
  // A word that is listed twice is twice as likely: "MOps" comes up in two of five cases. The list
  // must not be empty, as its size minus one would wrap around.
  std::string OneOf(const std::vector<std::string> &words) { return words[random.Int(0, words.size() - 1)]; }
  // The upper bound is itself random, which favours the first rows: row 14 needs a bound of 14 and
  // then the highest number, 1/12 times 1/14, or once in 168.
  std::string Row() { return "[#" + std::to_string(random.Int(1, random.Int(3, 14))) + ']'; }

  std::string Act() {
    switch (random.Int(0, 4)) {
      case 0: return "drag " + Row() + " to " + OneOf({Row(), Row(), "1002"});
      case 1:
        return "key " +
               OneOf({"Delete", "Ctrl+X", "Ctrl+C", "Ctrl+V", "Ctrl+V", "Down", "Shift+Up", "Right", "Escape"});
      default: return "click " + OneOf({"", "", "ctrl ", "shift "}) + Row();
    }
  }

  Random random;
};

// QX_ROUNDS=1500 makes it a campaign.
TEST_F(Window, RandomUseLeavesAPartThatOpens) {
  const char *rounds = std::getenv("QX_ROUNDS");
  Monkey monkey;
  std::string script;
  // Unset means 40 rounds. Text that is not a number counts as 0 and leaves only the closing
  // steps.
  for (int round = rounds ? std::atoi(rounds) : 40; round > 0; --round) script += monkey.Steps() + '\n';
  // The closing steps leave whatever is still open, then run a last command and print, so the
  // output ends in "exit 0" only if the program got through to its regular end.
  const std::string before =
      Drive(script + "key Escape\nkey Escape\ncommand 57603\nprint operations\n", "--keep-going");
  // A new process opens what the random steps left, this time with --strict.
  const std::string after = Drive("print part\n");
  EXPECT_THAT(before, Not(HasSubstr("serious")));
  EXPECT_THAT(before, testing::EndsWith("exit 0\n"));
  EXPECT_THAT(after, HasSubstr("part mm"));
}

}  // namespace
