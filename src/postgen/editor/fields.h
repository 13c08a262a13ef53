// The generator's own controls. Their members are texts of a post definition: code page 1252, lines ending in CR LF.
// As with a Number, only a text that the user changed is read back.
#pragma once

#include <QStringList>
#include <string>

#include "classlib/controls/Control.h"

class PostPage;

// A member, or whichever of several the page shows now.
class TextSource {
 public:
  TextSource(std::string &member) : find([&member]() -> std::string & { return member; }) {}
  template <std::invocable Find>
  TextSource(Find findMember) : find(findMember) {}

  std::string &operator*() const { return find(); }

 private:
  std::function<std::string &()> find;
};

class PostField : public Control {
 public:
  void ShowText() override;
  std::optional<Refusal> TakeText() override;
  QWidget *Input() const override { return widget; }

 protected:
  PostField(int controlId, TextSource text, int lineCount) : id(controlId), member(std::move(text)), lines(lineCount) {}
  // An edit of so many lines in the font of programs.
  QWidget &CreateEdit(ControlSite &site);
  virtual std::optional<QString> Objection(const std::string & /*text*/) const { return std::nullopt; }

  int id;
  TextSource member;
  int lines;
  QWidget *widget = nullptr;
  bool typed = false;
};

// A short word such as G01.
class Code : public PostField {
 public:
  static constexpr std::size_t kUsualLimit = 31, kCharacterLimit = 10;

  // A longer text is refused, unless the file had one of that length.
  Code(int controlId, TextSource text, std::size_t mostCharacters = kUsualLimit)
      : PostField(controlId, std::move(text), 1), limit(mostCharacters) {}

  QWidget *Create(ControlSite &site) override;
  void ShowText() override;

 private:
  std::optional<QString> Objection(const std::string &text) const override;

  std::size_t limit;
};

// A block format or a macro, into which the Variables List inserts names; a right click brings that up.
class CVariableEdit : public PostField {
 public:
  // With one line it takes no line break.
  CVariableEdit(int controlId, TextSource text, int lineCount, PostPage &owner)
      : PostField(controlId, std::move(text), lineCount), page(owner) {}

  QWidget *Create(ControlSite &site) override;

 private:
  PostPage &page;
};

// What a block format comes to. It follows every change of its page.
class Sample : public PostField {
 public:
  Sample(int controlId, std::string &text, int lineCount) : PostField(controlId, text, lineCount) {}

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override { ShowText(); }
};

// Chooses which of the page's members its fields show. That changes nothing in the definition.
class Selector : public Control {
 public:
  // Without a title it is a drop-down list.
  Selector(int controlId, QString listTitle, QStringList texts, int &index, PostPage &owner)
      : id(controlId), title(std::move(listTitle)), items(std::move(texts)), member(index), page(owner) {}

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override { return widget; }

 private:
  QWidget *CreateList();
  QWidget *CreateDropDown();
  void Choose(int index);

  int id;
  QString title;
  QStringList items;
  int &member;
  PostPage &page;
  QWidget *widget = nullptr;
};

// From and to the texts of controls.
QString ShownText(std::string_view text);
std::string StoredText(const QString &text);

// The text of an edit of either kind.
QString TextOfEdit(const QWidget &edit);
// Inserts the text as the user would: the insertion can be undone, without what was typed before, and counts as a
// change.
void InsertIntoEdit(const QString &text, QWidget &edit);
