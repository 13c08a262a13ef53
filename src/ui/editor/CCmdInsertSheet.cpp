/*
 * Asks for one machine control statement, a major word with its minor words, on a sheet with a
 * page for each sort. AskStatement opens the page that takes the statement to be edited and has it
 * parsed into that page's fields. Every change of a control then builds the minor words anew from
 * those fields and shows them. OK hands back the statement of the active page alone; the other
 * pages' entries are dropped.
 */
#include "ui/editor/CCmdInsertSheet.h"

#include "classlib/controls/Text.h"
#include "classlib/forms/CPropertySheet.h"
#include "classlib/recordtext.h"
#include "cppfiles/frame/handlers.h"

namespace {

const QStringList kTimings{"NOW", "NEXT"};

// The place of the first of `words` that occurs; else 0.
int FirstFound(const QStringList &words, const QString &text) {
  // Looks for parts of the text, not whole words, so a word that contains another one of the list
  // would match for both.
  const auto found = std::ranges::find_if(words, [&](const QString &word) { return text.contains(word); });
  return found == words.end() ? 0 : static_cast<int>(found - words.begin());
}

// Text that isn't a number gives 0.
double NumberIn(const QString &word) { return word.trimmed().toDouble(); }
// The limits fit into 32 bits, so a huge number can't overflow the cast. Fractions are cut off:
// 2.7 gives 2.
std::int32_t WholeIn(const QString &word) { return static_cast<std::int32_t>(std::clamp(NumberIn(word), -1e9, 1e9)); }
// For LENGTH in "5,LENGTH,4.50" the text from the name on is "LENGTH,4.50", whose second word is
// 4.50. The callers first make sure that the name occurs.
QString WordAfter(const QString &name, const QString &text) { return text.mid(text.indexOf(name)).section(',', 1, 1); }

// Serves as it is for statements whose minor words are typed. A derived page with controls
// overrides Parse, Built and DescribeChoices together: Parse fills the fields from the words, and
// Built makes the words from the fields.
class StatementPage : public CPropertyPage {
 public:
  StatementPage(QString tabTitle, QString keyword, QString syntaxLine)
      : CPropertyPage(std::move(tabTitle)), majorWord(std::move(keyword)), syntax(std::move(syntaxLine)) {}

  // A page without a keyword of its own takes every statement, so it has to be asked last.
  bool Takes(const ClsKeyword &statement) const {
    return !HasOwnKeyword() || majorWord == FromRecordText(statement.keyword);
  }

  void FillFromRecord(const ClsKeyword &statement) {
    majorWord = FromRecordText(statement.keyword);
    minorWords = FromRecordText(statement.text);
    Parse(minorWords);
  }

  ClsKeyword GetStatement() const {
    // Words made from the controls go before typed ones.
    return {ToRecordText(majorWord.trimmed()), ToRecordText(Built().value_or(minorWords))};
  }

 protected:
  virtual void Parse(const QString & /*text*/) {}
  // The minor words by the page's controls; none where they are typed.
  virtual std::optional<QString> Built() const { return std::nullopt; }
  virtual Column DescribeChoices() { return {}; }

  Action Rebuilding() {
    return [this] { Rebuild(); };
  }
  Number Live(int id, auto &value) { return Number(id, value).OnEdit(Rebuilding()).OnChange(Rebuilding()); }
  Check Flag(int id, const QString &label, std::int32_t &flag) { return Check(id, label, flag).Then(Rebuilding()); }
  // The option at place i stores i in `code`, and the button ids run on from `firstId`. The labels
  // must therefore stand in the order of the words that `code` picks later.
  Row Options(int firstId, const QStringList &labels, std::int32_t &code) {
    Row row;
    for (int i = 0; i < labels.size(); ++i) row.push_back(Option(firstId + i, labels[i], code, i).Then(Rebuilding()));
    return row;
  }

 private:
  // A syntax line that begins with a dot marks the page where the user types the major word too.
  bool HasOwnKeyword() const { return !syntax.startsWith('.'); }

  Dialog Describe() override {
    Text first(1005, majorWord), rest(1006, minorWords);
    if (HasOwnKeyword()) first.ReadOnly();
    // Where the controls make the words, typing here would be lost at the next Rebuild.
    if (Built()) rest.ReadOnly();
    Column column = DescribeChoices();
    column.insert(column.begin(), {tr("Statement"),
                                   {{Note(syntax)},
                                    {Label(tr("Major Word")), first.AtMost(kClsMaxKeyword)},
                                    {Label(tr("Minor Word")), rest.AtMost(kClsMaxText)}}});
    return {{column}};
  }

  // Shows the words for the initial fields before any control is touched.
  void OnInitDialog() override { Rebuild(); }

  void Rebuild() {
    minorWords = Built().value_or(minorWords);
    ShowTexts({minorWords});
  }

  QString majorWord, minorWords, syntax;
};

class CInsertCoolantPage : public StatementPage {
 public:
  CInsertCoolantPage() : StatementPage(tr("Insert Coolant "), "COOLNT", "COOLNT/{ON,OFF,MIST,FLOOD}") {}

 private:
  Column DescribeChoices() override {
    return {
        {tr("Coolant"), {Options(1010, {tr("Mist"), tr("Flood"), tr("Thru"), tr("Tap"), tr("On"), tr("Off")}, kind)}},
        {tr("Timing"), {{Flag(1020, tr("Default"), untimed)}, Options(1021, {tr("Now"), tr("Next")}, timing)}}};
  }

  void UpdateControls() override { Enable(timing, !untimed); }
  std::optional<QString> Built() const override { return untimed ? kinds[kind] : kinds[kind] + ',' + kTimings[timing]; }

  // A program that was read may have the words of the CL writer.
  void Parse(const QString &text) override {
    // NONE has to be replaced first because it contains ON and would be read as that. THROUGH
    // doesn't contain THRU and would fall back to place 0, MIST.
    kind = FirstFound(kinds, QString(text).replace("NONE", "OFF").replace("THROUGH", "THRU"));
    timing = FirstFound(kTimings, text);
    // With neither word `timing` is 0, and as NOW is missing the timing counts as default.
    // "FLOOD,NEXT" gives kind 1, timing 1 and not default.
    untimed = !text.contains(kTimings[timing]);
  }

  // In the order of the labels in DescribeChoices, since `kind` is the place in both.
  const QStringList kinds{"MIST", "FLOOD", "THRU", "TAP", "ON", "OFF"};
  std::int32_t kind = 0, timing = 0;
  std::int32_t untimed = true;
};

class CInsertFeedratePage : public StatementPage {
 public:
  CInsertFeedratePage() : StatementPage(tr("Insert Feedrate"), "FEDRAT", "FEDRAT/{IPM,MMPM},f") {}

 private:
  Column DescribeChoices() override {
    return {{tr("Feed"),
             {{Label(tr("Feedrate (f)")), Live(1010, feed).Spin(1011, 1, NoBound())}, Options(1020, units, unit)}}};
  }

  std::optional<QString> Built() const override { return units[unit] + ',' + QString::number(feed, 'f', 2); }

  void Parse(const QString &text) override {
    unit = FirstFound(units, text);
    // The feed is the last word: "MMPM,250.00" gives 250.
    feed = NumberIn(text.section(',', -1));
  }

  const QStringList units{"IPM", "MMPM"};
  std::int32_t unit = Doc().IsMetric();  // the post converts the other one
  double feed = 0;
};

class CInsertSpindlePage : public StatementPage {
 public:
  CInsertSpindlePage() : StatementPage(tr("Insert Spindle"), "SPINDL", "SPINDL/r, {CLW,CCLW},{RANGE,m}") {}

 private:
  Column DescribeChoices() override {
    // Makes the spin buttons go round: up from 3 comes 1, down from 1 comes 3.
    const Bound round = [](double, double after) { return after > 3 ? 1 : after < 1 ? 3 : after; };
    return {{tr("Spindle"), {{Flag(1010, tr("Default"), switchOnly)}, Options(1011, {tr("On"), tr("Off")}, off)}},
            {tr("Speed"),
             {{Label(tr("RPM (r)")), Live(1020, speed).Spin(1021, 1, BelowZeroTo(0))},
              Options(1022, {"CLW", "CCLW"}, counterClockwise),
              {Flag(1030, tr("Range (m)"), hasRange), Live(1031, range).Spin(1032, 1, round).Between(1, 3)}}}};
  }

  void UpdateControls() override {
    Enable(off, switchOnly);
    EnableWithSpin(speed, !switchOnly);
    Enable({counterClockwise, hasRange}, !switchOnly);
    EnableWithSpin(range, !switchOnly && hasRange);
  }

  std::optional<QString> Built() const override {
    // ON and OFF stand alone. Otherwise 1200 turns counterclockwise in range 2 give
    // "1200,CCLW,RANGE,2".
    if (switchOnly) return off ? "OFF" : "ON";
    const QString turning = QString::number(speed) + (counterClockwise ? ",CCLW" : ",CLW");
    return hasRange ? turning + ",RANGE," + QString::number(range) : turning;
  }

  // A program that was read has "RPM" before the speed.
  void Parse(const QString &text) override {
    // The whole text must be the switch word; anything else is read as a speed with its direction.
    off = text == "OFF";
    switchOnly = off || text == "ON";
    // Both "RPM,1200,CLW" and "1200,CLW" give 1200.
    speed = WholeIn(text.startsWith("RPM") ? WordAfter("RPM", text) : text.section(',', 0, 0));
    // CCLW is the one to look for, as CLW is contained in both.
    counterClockwise = text.contains("CCLW");
    hasRange = text.contains("RANGE");
    // The range is the last word. Without one the field keeps its value, so the control still has
    // a valid number when it is enabled.
    if (hasRange) range = WholeIn(text.section(',', -1));
  }

  std::int32_t switchOnly = true, hasRange = false;
  std::int32_t off = 0, speed = 0, counterClockwise = 0, range = 1;
};

class CInsertLoadtoolPage : public StatementPage {
 public:
  CInsertLoadtoolPage()
      : StatementPage(tr("Insert Load Tool"), "LOADTL", "LOADTL/{t}{,LENGTH,l},{,ADJUST,h{,NOW,NEXT}}") {}

 private:
  Column DescribeChoices() override {
    return {
        {tr("Tool"),
         {{Flag(1010, tr("Use Tool #"), hasNumber), Live(1011, number).Spin(1012, 1, FloorAt(1)).Between(0, 10000)},
          {Flag(1020, tr("Use Tool Length"), hasLength),
           Live(1021, length).Spin(1022, 0.1, BelowZeroTo(0)).Between(0, 1000)},
          {Flag(1030, tr("Use Adjust"), hasAdjust), Live(1031, adjust).Spin(1032, 1, BelowZeroTo(0)).Between(0, 1000)},
          Options(1040, {tr("Now"), tr("Next")}, timing)}}};
  }

  void UpdateControls() override {
    EnableWithSpin(number, hasNumber);
    EnableWithSpin(length, hasLength);
    EnableWithSpin(adjust, hasAdjust);
    Enable(timing, hasAdjust);
  }

  // With everything chosen, tool 5, length 4.5 and adjust 3 give "5,LENGTH,4.50,ADJUST,3,NOW".
  // Parts that are switched off leave no empty word behind.
  std::optional<QString> Built() const override {
    QStringList words;
    if (hasNumber) words << QString::number(number);
    if (hasLength) words << "LENGTH" << QString::number(length, 'f', 2);
    if (hasAdjust) words << "ADJUST" << QString::number(adjust) << kTimings[timing];
    return words.join(',');
  }

  void Parse(const QString &text) override {
    const QString first = text.section(',', 0, 0).trimmed();
    // The tool number has no word before it, so it is there only if the text begins with something
    // other than the two names.
    hasNumber = !first.isEmpty() && first != "LENGTH" && first != "ADJUST";
    hasLength = text.contains("LENGTH");
    hasAdjust = text.contains("ADJUST");
    number = WholeIn(first);
    if (hasLength) length = NumberIn(WordAfter("LENGTH", text));
    if (hasAdjust) adjust = WholeIn(WordAfter("ADJUST", text));
    // True becomes 1, the place of NEXT in kTimings.
    timing = hasAdjust && !text.contains("NOW");
  }

  std::int32_t hasNumber = true, hasLength = true, hasAdjust = true;
  std::int32_t number = 0, adjust = 0, timing = 0;
  double length = 0;
};

class CCmdInsertSheet : public CPropertySheet {
 public:
  explicit CCmdInsertSheet(int firstPage)
      : CPropertySheet(NumberedText(62063, "Insert Machine Control Command"), nullptr, firstPage) {
    RemoveApplyButton();
    SetHelpID(133);
  }

  std::optional<ClsKeyword> statement;

 private:
  void OnOK() override {
    // TakePages comes first so that the fields hold what the controls show; when it fails the
    // sheet stays open and `statement` empty.
    if (!TakePages()) return;
    // The cast holds because AskStatement adds only StatementPages.
    statement = static_cast<StatementPage *>(GetActivePage())->GetStatement();
    EndDialog(kIdOk);
  }
};

}  // namespace

// Gives nothing unless the user leaves with OK. Without `edited` the sheet opens on the coolant
// page with the initial values.
std::optional<ClsKeyword> AskStatement(const std::optional<ClsKeyword> &edited) {
  CInsertCoolantPage coolant;
  CInsertFeedratePage feedrate;
  CInsertSpindlePage spindle;
  CInsertLoadtoolPage loadTool;
  StatementPage print(tr("Insert PPRINT"), "PPRINT", "PPRINT/.....................");
  StatementPage own(tr("Insert User Defined"), {}, "......../.....................");
  const std::vector<StatementPage *> pages{&coolant, &feedrate, &spindle, &loadTool, &print, &own};
  // The search needs no check for the end, because the last page, `own`, takes whatever the others
  // refuse.
  int first = 0;
  while (edited && !pages[first]->Takes(*edited)) ++first;
  if (edited) pages[first]->FillFromRecord(*edited);

  CCmdInsertSheet sheet(first);
  for (StatementPage *page : pages) sheet.AddPage(*page);
  sheet.DoModal();
  return sheet.statement;
}
