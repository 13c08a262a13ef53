// PostPage: a page of the post definition editor. It is its members, their ties to the definition and a description.
//
// Every key and click takes the texts that can be read, marks the definition as modified and draws the samples again.
// A text that can't be read is reported when the page is left or the file saved.
#pragma once

#include "classlib/forms/CPropertyPage.h"
#include "postgen/editor/PostTies.h"
#include "postgen/editor/fields.h"

class CPPGPropertySheet;

class PostPage : public CPropertyPage {
 public:
  using Post = PostDefinition;

  PostPage(const QString &tabTitle, int dialogId, CPPGPropertySheet &editor)
      : CPropertyPage(tabTitle), helpContext(dialogId), sheet(editor) {}

  CPPGPropertySheet &Sheet() const { return sheet; }
  void Fill(const PostDefinition &definition);
  // The macros of the definition must be empty.
  void Collect(PostDefinition &definition);
  // Draws the samples and shows all members.
  void Refresh();

 protected:
  virtual PostTies DefinitionTies() = 0;
  // Fills the members of the page's samples, from the sheet's definition and values as the pages now have them.
  virtual void DrawSamples() {}
  // An option whose click is no change when it is chosen already.
  Option Choice(int id, const QString &text, int &member, int code, Action whenChanged = {});

  void OnSetActive() override;
  void OnChanged() override;

  // The sample of a format with several lines: without comments and empty lines, and with CR LF behind each line.
  std::string ExpandLines(std::string_view format) const;
  std::string ExpandLine(std::string format) const;
  void SetSample(std::string_view variable, std::string_view text) const;

  // The rows of a block format: the format with its "Default" button, and its sample.
  struct BlockIds {
    int format, button, sample;
  };
  std::vector<Row> BlockRows(const QString &label, BlockIds ids, TextSource format, std::string &sample, int lines,
                             Action setDefault);

 private:
  int helpContext;
  CPPGPropertySheet &sheet;
  std::map<const int *, int> choices;  // as they were before the click
  bool sameChoice = false;
};

// The spins of whole numbers, and of scale factors.
Number WholeNumber(int id, int spinId, std::int32_t &member, int most = 32767);
Number ScaleFactor(int id, int spinId, double &member, double step, double least = 0.1);
inline Number DecimalPlaces(int id, int spinId, std::int32_t &member) {
  return WholeNumber(id, spinId, member, 8).Between(0, 8);
}
