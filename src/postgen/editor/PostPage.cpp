/*
 * Moves values between a page's members and the sheet's definition, and keeps the samples up to
 * date. OnChanged takes the texts, has the sheet collect all pages and redraws; Refresh does so
 * when the page is opened or a Selector moves on. Formats are expanded with the sheet's
 * `valueTable`, so CollectPages must succeed before DrawSamples.
 */
#include "postgen/editor/PostPage.h"

#include <algorithm>

#include "cfiles/base/text/text.h"
#include "postgen/editor/CPPGPropertySheet.h"
#include "ppg/variables/PpgTabUtil.h"

void PostPage::Fill(const PostDefinition &definition) {
  for (const Tie<Post> &tie : DefinitionTies()) tie.load(definition);
}

void PostPage::Collect(PostDefinition &definition) {
  for (const Tie<Post> &tie : DefinitionTies()) tie.save(definition);
}

void PostPage::Refresh() {
  if (sheet.CollectPages() == Status::Ok) DrawSamples();
  UpdateData(false);
}

Option PostPage::Choice(int id, const QString &text, int &member, int code, Action whenChanged) {
  choices[&member] = member;
  return Option(id, text, member, code).Then([this, &member, whenChanged] {
    // Say 1 is chosen. A click on 1 exchanges 1 for 1 and sets `sameChoice`, which OnChanged uses
    // up; a click on 2 finds the old 1 and runs `whenChanged`. Options of one member share the
    // entry, because its address is the key.
    sameChoice = std::exchange(choices[&member], member) == member;
    if (!sameChoice && whenChanged) whenChanged();
  });
}

void PostPage::OnSetActive() {
  sheet.helpContextId = helpContext;
  sheet.HideVariablesList();
  Refresh();
}

void PostPage::OnChanged() {
  if (std::exchange(sameChoice, false)) return;
  TakeTexts();
  sheet.MarkModified();
  if (sheet.CollectPages() == Status::Ok) DrawSamples();
  // UpdateData(false) would also show the text that is being typed again. The samples still
  // follow, since they redraw themselves in ShowChoice.
  ShowChoices();
}

std::string PostPage::ExpandLine(std::string format) const {
  ppg_ExpandVariables(format, sheet.valueTable);
  return format;
}

std::string PostPage::ExpandLines(std::string_view format) const {
  std::string sample;
  while (!format.empty()) {
    // In "G01 X//feed", CR LF, "M30" the CR ends the first line at 11, and its code is "G01 X".
    // The LF left over makes an empty line, which is skipped like one that is all comment. Without
    // a line end, the rest is the line.
    const std::size_t length = std::min(format.find_first_of(kLineEnd), format.size());
    const std::string_view line = format.substr(0, length), code = line.substr(0, line.find("//"));
    if (!code.empty()) sample.append(ExpandLine(std::string(code))).append(kLineEnd);
    format.remove_prefix(std::min(length + 1, format.size()));
  }
  return sample;
}

void PostPage::SetSample(std::string_view variable, std::string_view text) const {
  if (PostVariable *found = Tab_Find(sheet.valueTable, variable)) Tab_SetText(*found, text);
}

std::vector<Row> PostPage::BlockRows(const QString &label, BlockIds ids, TextSource format, std::string &sample,
                                     int lines, Action setDefault) {
  const auto onDefault = [this, setDefault] {
    setDefault();
    UpdateData(false);
  };
  return {{Label(label), CVariableEdit(ids.format, std::move(format), lines, *this)},
          {Label(tr("Sample Output")), Sample(ids.sample, sample, lines)},
          {Label({}), Button(ids.button, tr("Default"), onDefault)}};
}

Number WholeNumber(int id, int spinId, std::int32_t &member, int most) {
  return Number(id, member).Spin(spinId, 1, UpTo(most, BelowZeroTo(0)));
}

Number ScaleFactor(int id, int spinId, double &member, double step, double least) {
  // With a step and a least value of 0.1, a spin down from 0.1 would give 0; the number stays at
  // 0.1.
  return Number(id, member).Precise().Spin(spinId, step, [least](double, double after) {
    return std::max(least, after);
  });
}
