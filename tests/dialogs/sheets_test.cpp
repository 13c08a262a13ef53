/*
 * Checks the contract between property sheets, their pages and the main frame. Small pages write
 * their OK and Cancel calls to a shared log, and a frame records the requests it gets and counts
 * the living point pickers. The fixture opens a modeless sheet on its own cut parameters; tests
 * drive it by textual steps, end it in various ways and then expect the frame enabled, unlocked
 * and without a sheet.
 */
#include <QPushButton>

#include "cfiles/machining/mop.h"
#include "classlib/TestApplication.h"
#include "classlib/steps.h"
#include "dialogs/CChildPropertyPage.h"
#include "dialogs/CCutPropertySheetModeless.h"
#include "dialogs/OperationSheets.h"
#include "dialogs/SheetFrame.h"
#include "support/check.h"

namespace {

// The textual steps name the controls by these numbers: "type 100 5" fills the field and "click
// 101" starts a pick.
constexpr int kField = 100, kPickButton = 101;

// Writes down what it is told.
template <class Base>
class Told : public Base {
 public:
  // The journal is kept by reference and shared by the pages, so it must outlive them; it also
  // shows the order of calls between them.
  Told(const char *name, Texts &journal) : Base(name), log(journal) {}
  // The note is written before the base class acts, so it is there whatever the base then does.
  void OnOK() override { Note(" ok"), Base::OnOK(); }
  void OnCancel() override { Note(" cancel"), Base::OnCancel(); }

 private:
  void Note(const char *what) { log.push_back(this->Title().toStdString() + what); }
  Texts &log;
};

class StockPage : public Told<OperationPage> {
 public:
  using Told::Told;
  double stock = 1;
  // Answers only a question equal to its present stock, so a test can tell which page replied.
  // Zero means no answer.
  int OnQuerySiblings(int question, std::intptr_t) override { return question == stock ? question : 0; }

 private:
  Ties<Cut> CutTies() override { return {{stock, &Cut::stock}}; }
  Dialog Describe() override {
    // A picked point gives the stock its Z alone, which is why the tests look only at the third
    // coordinate.
    const Action pick = [this] { PickPoint([this](const Vec3 &point) { stock = point.z; }); };
    return {{{{"Group", {{Number(kField, stock), Button(kPickButton, "Pick", pick)}}}}}};
  }
};

// A page with nothing of its own but two places, 1 and 2, where the test puts inner pages.
class HostPage : public Told<CChildPropertyPage> {
 public:
  using Told::Told;

 private:
  Dialog Describe() override { return {{{{{}, {{Placeholder(1)}, {Placeholder(2)}}}}}}; }
};

class Frame : public SheetFrame {
 public:
  int pickers = 0;
  std::vector<std::pair<MopSheetMessage, double>> received;  // with the stock

 private:
  // Counts itself in and out, so the frame's counter shows whether a picker was left alive after a
  // pick.
  struct Picker : PointPicker {
    explicit Picker(int &living) : count(++living) {}
    ~Picker() override { --count; }
    int &count;
  };
  std::unique_ptr<PointPicker> MakePointPicker(CPickPropertySheet &) override {
    return std::make_unique<Picker>(pickers);
  }
  void OnMopSheetRequest(MopSheetMessage message, const MopSheetRequest &request) override {
    // By the time a request arrives the sheet must have given the frame back.
    EXPECT_TRUE(isEnabled());
    received.emplace_back(message, request.cutParams->stock);
  }
};

class StockSheet : public CCutPropertySheetModeless {
 public:
  StockSheet(const MopSheetRequest &given, Texts &log)
      : CCutPropertySheetModeless("Sheet", nullptr, 0, given), page("Stock", log) {
    // The page is a member and already constructed here, and the call reaches this class's own
    // BuildPages. From the base class's constructor it would not.
    BuildPages();
  }

 private:
  void BuildPages() final {
    page.LoadFromCutParams(*request.cutParams);
    AddPage(page);
    generateMode = true;
  }
  void SavePages() final { page.SaveToCutParams(*request.cutParams); }

  StockPage page;
};

struct Sheets : testing::Test {
  Sheets() { frame.show(); }

  void Open() {
    // The sheet works on the fixture's own cut and operation, so a saved value shows up in cut,
    // and the next sheet opened starts from it.
    sheet = new StockSheet({.cutParams = &cut, .context = {.operation = &operation}}, log);
    sheet->Create();
  }

  void ExpectFrameIsBack() {
    EXPECT_TRUE(frame.isEnabled());
    EXPECT_FALSE(frame.pickLock);
    EXPECT_EQ(frame.pickers, 0);
    // The pointer turns null when the sheet is destroyed. That may take further turns of the event
    // loop, hence the pumping.
    EXPECT_TRUE(PumpUntil([&] { return !sheet; }));
    EXPECT_FALSE(frame.HasPickSheet());
  }

  // Declared first, so that it exists before the frame and is destroyed after it, as Qt needs for
  // widgets.
  TestApplication application;
  Texts log;
  MopCutParams cut{.stock = 1};
  MopRecord operation;
  Frame frame;
  QPointer<StockSheet> sheet;
};

TEST_F(Sheets, HoweverAPickSheetEndsTheFrameIsGivenBack) {
  // Six endings, each tried with and without a pick in progress, make 12 runs. They cover the
  // user's ways, the program's and plain deletion.
  const std::function<void()> endings[] = {[&] { sheet->close(); },
                                           [&] { sheet->reject(); },
                                           [&] { sheet->CloseSheet(); },
                                           [&] { delete sheet; },
                                           [&] { frame.CloseSheetsOf(operation); },
                                           [&] { frame.CloseAllSheets(); }};
  for (const auto &end : endings) {
    for (const bool duringPick : {false, true}) {
      Open();
      DoSteps(*sheet, duringPick ? "type 100 5; click 101" : "type 100 abc");
      // An open sheet disables the frame, but a pick needs it, so it is enabled exactly while one
      // runs. It refuses to close in both cases.
      EXPECT_EQ(frame.isEnabled(), duringPick);
      EXPECT_FALSE(frame.close());
      end();
      ExpectFrameIsBack();
    }
  }
  // Only 4 of the 12 runs tell the page of a cancel. None of them complains about "abc" or stores
  // the 5 that was typed.
  EXPECT_EQ(log, Texts(4, "Stock cancel"));
  EXPECT_EQ(application.TakeMessages(), Texts{});
  EXPECT_EQ(cut.stock, 1);
  EXPECT_TRUE(frame.received.empty());
  EXPECT_TRUE(frame.close());
}

TEST_F(Sheets, ASheetWithFormsInsideMayGoWhileItIsOpen) {
  MopBlocks blocks{.strategy = MopStrategy()};
  ASSERT_EQ(RunOperationSheet(MopType::AdvancedPocketing, blocks, {}), SheetOutcome::Open);
  // Visits both tabs and types into them, so that inner forms exist when the sheet is deleted. The
  // fixture's own sheet pointer is never set here, so the check below looks only at the frame.
  DoSteps(FrontDialog(), "type 1054 1; tab Entry/Exit; tab Cut Levels; type 1554 5");
  delete &FrontDialog();
  ExpectFrameIsBack();
  EXPECT_TRUE(frame.received.empty());
}

TEST_F(Sheets, OnlyAPickedPointIsTaken) {
  Open();
  DoSteps(*sheet, "type 100 5; click 101");
  EXPECT_TRUE(frame.pickLock && frame.isEnabled() && !sheet->isVisible());
  // An abandoned pick brings the sheet back and leaves the typed 5 alone.
  sheet->FinishPick(false, {});
  EXPECT_TRUE(!frame.pickLock && !frame.isEnabled() && frame.pickers == 0);
  EXPECT_EQ(TextOf(*sheet, kField), "5");
  DoSteps(*sheet, "click 101");
  sheet->FinishPick(true, {1, 2, 3});
  // The pick was over with the point before, so this one is ignored: the field shows 3 and not 9.
  sheet->FinishPick(true, {7, 8, 9});
  EXPECT_EQ(TextOf(*sheet, kField), "3");
}

TEST_F(Sheets, TheFrameIsFreeWhileEverySheetIsMinimised) {
  Open();
  // The second Open overwrites the fixture's pointer, so the first sheet is kept by reference.
  StockSheet &first = *sheet;
  first.showMinimized();
  EXPECT_TRUE(frame.isEnabled());
  Open();
  first.showNormal();
  // Only the second sheet goes. The first has been restored and still holds the frame disabled.
  DoSteps(*sheet, "press Cancel");
  EXPECT_FALSE(frame.isEnabled());
}

TEST_F(Sheets, AModelessSheetPostsOnceWhenItIsGone) {
  // The second script is refused at its first Save because of the "x", which gives the one
  // message. The sheet stays open, and only the Save with 3 sends a request.
  for (const char *steps : {"type 100 2; press Generate", "type 100 x; press Save; type 100 3; press Save"}) {
    Open();
    DoSteps(*sheet, steps);
    ExpectFrameIsBack();
  }
  EXPECT_EQ(frame.received, (decltype(frame.received){{WM_MOP_GENERATE, 2}, {WM_MOP_SAVE, 3}}));
  EXPECT_EQ(application.TakeMessages(), Texts{"Please enter a number."});
  EXPECT_EQ(log, Texts(2, "Stock ok"));
}

TEST_F(Sheets, ARequestForAnOperationThatWentIsDropped) {
  Open();
  // A record that isn't this sheet's leaves it open.
  frame.CloseSheetsOf(MopRecord());
  // The page has accepted, but its request hasn't been delivered yet. Closing the sheets of the
  // operation in between has to drop it.
  sheet->accept();
  frame.CloseSheetsOf(operation);
  ExpectFrameIsBack();
  EXPECT_EQ(log, Texts{"Stock ok"});
  EXPECT_TRUE(frame.received.empty());
}

TEST_F(Sheets, AModalSheetStandsOnTheFramesCornerAndSavesWithoutAChange) {
  frame.move(40, 30);
  StockPage first("First", log), second("Second", log);
  CCutPropertySheet modal("Sheet");
  modal.AddPage(first);
  modal.AddPage(second);
  const auto user = [&](QWidget &window) {
    EXPECT_EQ(window.pos(), frame.pos());
    // This sheet has no Generate to press, so the step itself throws.
    EXPECT_THROW(DoSteps(window, "press Generate"), std::runtime_error);
    DoSteps(window, "press Apply");
  };
  EXPECT_EQ(RunModal([&] { return modal.DoModal(); }, user), kIdApply);
  // The second page was never shown, so it hears nothing of the OK.
  EXPECT_EQ(log, Texts{"First ok"});
}

TEST_F(Sheets, InnerPagesHearWhatTheirHostHears) {
  auto *outer = new CPickPropertySheet("Sheet");
  HostPage &host = outer->MakePage<HostPage>("Host", log);
  StockPage a("A", log), b("B", log), unseen("Unseen", log), apart("Apart", log);
  for (StockPage *page : {&a, &b, &unseen}) host.AddChildPage(1, *page);
  host.AddChildPage(2, apart);
  a.stock = 4;
  unseen.stock = 5;
  outer->Create();
  DoSteps(*outer, "tab B");
  // Page A was shown first and B after the tab change, so A can answer 4. The page with 5 was
  // never shown and isn't asked.
  EXPECT_EQ(host.QuerySiblings(4, 0), 4);
  EXPECT_EQ(host.QuerySiblings(5, 0), 0);
  DoSteps(*outer, "click 101");
  outer->FinishPick(true, {0, 0, 7});
  // Both B and the page in the other place have a control 101. The sum holds whichever of them
  // took the 7, as long as only one did.
  EXPECT_EQ(b.stock + apart.stock, 1 + 7);
  DoSteps(*outer, "press OK");
  EXPECT_EQ(log, (Texts{"Host ok", "A ok", "B ok", "Apart ok"}));
}

}  // namespace
