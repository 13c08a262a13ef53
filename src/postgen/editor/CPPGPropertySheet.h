// CPPGPropertySheet: the editor of one post definition. The generator's other parts:
//
//   editor/  what the pages are made of (PostPage.h), and the Variables List
//   pages/   the twelve pages
//   CPPGApp.h and CPPGMainDlg.h start it
//
// While it is open the values live in the pages; `definition` has them as of the last CollectPages.
#pragma once

#include "cfiles/base/status.h"
#include "classlib/forms/CPropertySheet.h"
#include "ppg/ppg.h"
#include "ppg/variables/PostSlot.h"

class CPPFeedRate;
class CPPGVariablesListDlg;
class PostPage;

class CPPGPropertySheet : public CPropertySheet {
 public:
  // The caption names the file as `shownName`.
  CPPGPropertySheet(std::string path, const QString &shownName, QWidget *parent = nullptr);
  ~CPPGPropertySheet() override;

  // Reads the file and tells what is wrong with it. When true, FillPages and DoModal may follow.
  [[nodiscard]] bool OpenDefinition();
  void FillPages();
  // Takes the definition from the pages, and gives `valueTable` the values for samples. After OutOfMemory the
  // definition is incomplete.
  Status CollectPages();

  void MarkModified();
  CPPFeedRate &FeedRatePage() const { return *feedRate; }

  // The list takes the edit as its target; is put at a point of the screen, until the user has moved it; and so on.
  void AttachVariablesList(QWidget &edit);
  void RebindVariablesList();
  void PlaceVariablesList(QPoint point);
  void ShowVariablesList();
  void HideVariablesList();

  void reject() override { OnCloseEditor(); }

  std::string filePath;  // "Save As..." changes it
  PostDefinition definition;
  PostVariableTable valueTable;
  int helpContextId = 107;

 private:
  void AddEditorPages();
  void BuildExplanationTable();
  bool AcceptsOldVersion(bool oldFile, bool oldMacros) const;

  // The three buttons of a sheet have other work here.
  QString OkText() const override { return NumberedText(122, "Save"); }
  QString CancelText() const override { return NumberedText(123, "Save As..."); }
  QString ApplyText() const override { return NumberedText(124, "Close"); }
  void OnOK() override { OnSave(); }
  void OnCancel() override { OnSaveAs(); }
  void OnApply() override { OnCloseEditor(); }
  void OnInitDialog() override;
  void OnHelp() override;

  void OnSave();
  void OnSaveAs();
  void OnCloseEditor();
  bool Write(const std::string &path);
  void UpdateSaveButton();

  std::vector<PostPage *> postPages;
  CPPFeedRate *feedRate = nullptr;
  bool modified = false;
  PostVariableTable explanationTable;
  PostVariableSlots valueSlots, explanationSlots;
  CPPGVariablesListDlg *variablesList = nullptr;
  std::optional<QPoint> listPlace;  // where it was last put
};

// The sheet's caption, and the main dialog's.
QString GeneratorCaption();
// "PATH   is Broken"
void ReportBrokenFile(const std::string &path);
