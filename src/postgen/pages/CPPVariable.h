// "Variables": every variable with the value that it has in the samples.
#pragma once

#include "postgen/editor/PostPage.h"

class QTreeWidget;

class CPPVariable : public PostPage {
 public:
  explicit CPPVariable(CPPGPropertySheet &editor) : PostPage(tr("Variables"), 136, editor) {}

 private:
  PostTies DefinitionTies() override { return {}; }
  Dialog Describe() override { return {{{Group{{}, {{Placeholder(1001)}}}}}}; }
  QWidget *FillPlaceholder(int id) override;
  void DrawSamples() override;

  QTreeWidget *list = nullptr;
};
