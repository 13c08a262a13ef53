/*
 * Checks what a running application provides around the engine: number formats, translated
 * messages, idle work during a computation, message boxes and the profile that outlives it. Most
 * tests set up a TestApplication, act through the engine's calls or the profile, and then read
 * back the messages or values. The profile tests also work on bare Profile objects over one file,
 * where the order of loading, writing and saving decides the result.
 */
#include <QAbstractButton>
#include <QMessageBox>
#include <QTimer>
#include <cstdio>

#include "cfiles/base/host/appsup.h"
#include "classlib/TestApplication.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"
#include "support/random.h"

namespace {

// Each line holds something the reader must cope with: a byte order mark, both kinds of line end,
// a remark, blanks round the equals sign, quotes that keep a blank at the end, and an empty value,
// for which tr gives back the key.
constexpr char kGerman[] =
    "\xEF\xBB\xBF"
    "62022=Abgebrochen!\r\n"
    "# Cut Levels=no\n"
    "Cut Levels = Schnittebenen\n"
    "\"Ramp \"=\"Rampe\\n\"\n"
    "Stock=\n"
    "picture 218=YWJj\n";

TEST(Application, NumbersHaveAPointUnderACommaLocale) {
  // Must come before the application, which has to put the point back when it starts.
  const CommaLocale comma;
  const TestApplication application;
  char text[8];
  std::snprintf(text, sizeof text, "%.1f", 2.5);
  EXPECT_STREQ(text, "2.5");
  EXPECT_EQ(QLocale().toString(2.5), "2.5");
}

TEST(Application, EngineErrorsReachTheUserInHisLanguage) {
  TestApplication application;
  (void)appsup_ReportError(Status::Aborted);
  InputFile file(kGerman);
  ASSERT_OK(application.language().Read(file));
  (void)appsup_ReportError(Status::Aborted);
  EXPECT_EQ(application.TakeMessages(), (Texts{"Processing aborted!", "Abgebrochen!"}));
  EXPECT_EQ(tr("Cut Levels"), "Schnittebenen");
  EXPECT_EQ(tr("Ramp "), "Rampe\n");
  EXPECT_EQ(tr("Stock"), "Stock");
  EXPECT_EQ(application.language().PictureFile(218), "abc");
}

TEST(Application, AComputationLetsEventsAndIdleWorkThrough) {
  struct Idler : TestApplication {
    std::vector<int> counts;
    bool OnIdle(int count) override { return counts.push_back(count), count < 2; }
  } application;
  // The timer fires only when events are handled. The first CheckAbort does not see the request,
  // as no Abortable exists yet; the second lets events through and does. OnIdle asks for more
  // until its count is 2, hence 0, 1, 2.
  QTimer::singleShot(0, &appsup_RequestAbort);
  EXPECT_FALSE(appsup_CheckAbort());
  const Abortable busy;
  EXPECT_TRUE(appsup_CheckAbort());
  EXPECT_EQ(application.counts, (std::vector{0, 1, 2}));
}

TEST(Application, ABoxHasTheProgramsNameAndGivesItsButton) {
  const TestApplication application("FennPrint");
  const MessageInterceptor realBoxes(nullptr);
  // Queued beforehand, because ShowMessage does not return until a button is pressed.
  QTimer::singleShot(0, [] {
    auto &box = dynamic_cast<QMessageBox &>(*QApplication::activeModalWidget());
    EXPECT_EQ(box.windowTitle(), "FennPrint");
    box.button(QMessageBox::No)->click();
  });
  EXPECT_EQ(ShowMessage({"Go on?", MessageIcon::Question, MessageButtons::YesNoCancel}), Answer::No);
}

TEST(Language, SurvivesDamage) {
  ExpectSurvivesDamage(kGerman, [](InputFile &file) { return Language().Read(file); });
}

// Draws on the characters that mean something in the file, such as quotes, brackets, line ends and
// backslashes, and on letters beyond ASCII. The text may be empty.
QString RandomText(Random &random) {
  const QString alphabet = "ab =\"\\\n\r\t,;#[]nä€";
  QString text;
  for (int count = random.Int(0, 6); count > 0; --count) text += alphabet[random.Int(0, alphabet.size() - 1)];
  return text;
}

TEST(Profile, EveryValueIsThereAgainAfterARestart) {
  Random random;
  QHash<QString, QString> texts;
  while (texts.size() < 500) texts[RandomText(random) + 'k' + RandomText(random)] = RandomText(random);
  const double number = random.Magnitude(1e-20, 1e20);
  {
    // The block ends this application before the next one of the same name reads its profile;
    // without it there would be no restart.
    TestApplication application("FennPrint");
    for (const QString &key : texts.keys()) application.profile().WriteString("texts", key, texts[key]);
    application.profile().WriteDouble("numbers", "real", number);
    application.profile().WriteInt("numbers", "whole", -7);
  }
  EXPECT_EQ(TestApplication("quarrix").profile().GetInt("numbers", "whole", 3), 3);
  TestApplication application("FennPrint");
  for (const QString &key : texts.keys()) EXPECT_EQ(application.profile().GetString("texts", key, "?"), texts[key]);
  EXPECT_EQ(application.profile().GetDouble("numbers", "real"), number);
  EXPECT_EQ(application.profile().GetInt("numbers", "whole"), -7);
}

constexpr char kByHand[] = "[Settings]\nStockColor=1, 2, 3\nnonsense\nFutureOption = C:\\new\nUnits=1.5\n";

TEST(Profile, TakesAFileWrittenByHandAndKeepsWhatItDoesNotKnow) {
  const std::string path = WriteTempFile("hand.ini", kByHand);
  Profile profile(path.c_str());
  EXPECT_EQ(profile.GetString("settings", "stockcolor"), "1, 2, 3");
  // 1.5 is not a whole number, so the default comes back, and the text in the file stays until
  // something is written.
  EXPECT_EQ(profile.GetInt("Settings", "Units", 9), 9);
  EXPECT_FALSE(profile.IsChanged());
  profile.WriteInt("Settings", "Units", 1);
  ASSERT_OK(profile.Save());
  // The unknown entry is kept, with its backslash untouched, while the line without an equals sign
  // is dropped.
  EXPECT_EQ(ReadFile(path), "[Settings]\r\nStockColor=1, 2, 3\r\nFutureOption=C:\\new\r\nUnits=1\r\n\r\n");
  EXPECT_EQ(Profile((path + "/below.ini").c_str()).Save(), Status::CannotOpenFile);
}

// Each has read the file at some time, and writes what was chosen in it since.
TEST(Profile, WindowsKeepWhatWasChosenInOthers) {
  Random random;
  const QString path = TempPath("windows.ini").c_str(), keys = "abcdef";
  std::vector<Profile> windows(3, Profile(path));
  // What each window has written but not yet saved. Saving moves it into expected, where it
  // replaces older values.
  std::vector<QHash<QString, int>> chosen(windows.size());
  QHash<QString, int> expected;
  for (int step = 0; step < Trials(300); ++step) {
    const int i = random.Int(0, std::ssize(windows) - 1);
    const QString key = keys[random.Int(0, keys.size() - 1)];
    if (random.Chance(0.6)) {
      const int value = windows[i].GetInt("numbers", key) + random.Int(0, 1);
      // Writing the value a window already has is no choice. The default of -1 tells a missing key
      // from a stored 0: with no entry, value 0 differs from -1 and counts as chosen.
      if (value != windows[i].GetInt("numbers", key, -1)) chosen[i][key] = value;
      windows[i].WriteInt("numbers", key, value);
      continue;
    }
    ASSERT_OK(windows[i].Save());
    expected.insert(std::exchange(chosen[i], {}));
    if (random.Chance()) windows[i] = Profile(path);
    for (const QChar any : keys) EXPECT_EQ(Profile(path).GetInt("numbers", any, -1), expected.value(any, -1));
  }
}

TEST(Profile, SurvivesDamage) {
  ExpectSurvivesDamage(kByHand, "damaged.ini", [](const std::string &path) { return Profile(path.c_str()).Save(); });
}

}  // namespace
