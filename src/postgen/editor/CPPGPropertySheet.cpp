/*
 * Edits a definition in memory and writes it back to a file. OpenDefinition reads the file into
 * `definition` and FillPages hands that to the pages. CollectPages goes the other way: it rebuilds
 * the definition from the pages and derives `valueTable`, both for the samples and before a write.
 * `modified` decides whether Save is enabled and whether closing asks first. The Variables List
 * exists from OnInitDialog until the destructor.
 */
#include "postgen/editor/CPPGPropertySheet.h"

#include <QBoxLayout>
#include <QPushButton>

#include "classlib/Application.h"
#include "classlib/FileDialog.h"
#include "classlib/help.h"
#include "classlib/messages.h"
#include "postgen/editor/CPPGVariablesListDlg.h"
#include "postgen/pages/CPP4AxisMotion.h"
#include "postgen/pages/CPPCircle.h"
#include "postgen/pages/CPPCycles.h"
#include "postgen/pages/CPPGeneral.h"
#include "postgen/pages/CPPHelixSpiral.h"
#include "postgen/pages/CPPMotion.h"
#include "postgen/pages/CPPVariable.h"
#include "postgen/pages/MacroPages.h"
#include "postgen/pages/SpeedPages.h"
#include "ppg/PostKeys.h"
#include "ppg/ppgfile.h"
#include "ppg/variables/PpgTabUtil.h"

namespace {

// Calls `visit` with each one-line text of the definition, and its key.
template <class Visit>
void ForEachText(PostDefinition &definition, Visit &&visit) {
  for (const PostSection &section : ppg_Sections()) {
    for (const PostKey &key : section.keys) {
      if (const auto *text = std::get_if<PostTextKey>(&key.kind)) visit(definition.*text->member, *text);
    }
  }
}

void CutToWidths(PostDefinition &definition) {
  ForEachText(definition, [](std::string &text, const PostTextKey &key) {
    // Only shortens: with a width of 31, 40 bytes become 31 and 20 stay 20. In code page 1252 a
    // character is one byte, so none is cut in half.
    text.resize(std::min(text.size(), static_cast<std::size_t>(key.width)));
  });
}

// The file takes what follows "//" for a comment.
std::optional<std::string> TextWithComment(PostDefinition &definition) {
  std::optional<std::string> found;
  ForEachText(definition, [&](const std::string &text, const PostTextKey &) {
    // A later match replaces an earlier one, so the user hears of the last such text, and of
    // another at the next attempt.
    if (text.find("//") != std::string::npos) found = text;
  });
  return found;
}

void ReportAbout(const std::string &path, const QString &complaint) {
  ShowMessage({QString::fromStdString(path) + "   " + complaint});
}

bool Agrees(const QString &question) {
  return ShowMessage({question, MessageIcon::Question, MessageButtons::YesNo}) == Answer::Yes;
}

QString Version(int id, const char *label, double version) {
  return NumberedText(id, label) + QString::number(version, 'f', 2);
}

}  // namespace

QString GeneratorCaption() { return NumberedText(102, "Post-Processor Generator   "); }

void ReportBrokenFile(const std::string &path) { ReportAbout(path, NumberedText(110, "is Broken")); }

CPPGPropertySheet::CPPGPropertySheet(std::string path, const QString &shownName, QWidget *parent)
    : CPropertySheet(GeneratorCaption() + shownName, parent), filePath(std::move(path)) {
  SetHelpID(helpContextId);
  BuildExplanationTable();
  AddEditorPages();
}

// Deletes the list before the pages: their edits lose the keyboard while they go, and would call on the list.
CPPGPropertySheet::~CPPGPropertySheet() { delete std::exchange(variablesList, nullptr); }

void CPPGPropertySheet::BuildExplanationTable() {
  PpgTabUtil_RegisterVariables(definition, explanationTable, explanationSlots);
  // Registering supplied the names; each text is now replaced by an explanation. That is why this
  // table is kept apart from `valueTable`, which holds values for the samples.
  for (PostVariable &variable : explanationTable.variables) {
    const PostExplanation explanation = PpgTabUtil_Explanation(variable.name);
    Tab_SetText(variable, NumberedText(explanation.id, explanation.text).toStdString());
  }
}

void CPPGPropertySheet::AddEditorPages() {
  // Fill and Collect visit the pages in this order. A braced list is evaluated from left to right,
  // so the pages are made in it too.
  postPages = {
      &MakePage<CPPGeneral>(*this),       &MakePage<CPPMotion>(*this),   &MakePage<CPPCircle>(*this),
      &MakePage<CPPHelixSpiral>(*this),   &MakePage<CPPSpindle>(*this),  feedRate = &MakePage<CPPFeedRate>(*this),
      &MakePage<CPPMiscellaneous>(*this), &MakePage<CPPStartEnd>(*this), &MakePage<CPPToolChange>(*this),
      &MakePage<CPP4AxisMotion>(*this),   &MakePage<CPPCycles>(*this),   &MakePage<CPPVariable>(*this)};
}

bool CPPGPropertySheet::OpenDefinition() {
  const PostFileCheck check = ppg_CheckFile(filePath);
  if (check.notFound || check.notReadable) {
    // A missing or unreadable file is reported but does not end the opening: the editor goes on
    // from the defaults. Of these checks, only a bad header does.
    ReportAbout(filePath, NumberedText(109, "Cannot Read Default "));
  } else if (check.badHeader) {
    ReportBrokenFile(filePath);
    return false;
  } else if (check.cutShort) {
    ReportAbout(filePath, tr("is incomplete. Check its macros and its end code before you save it."));
  }
  // Set before the reading, so that whatever the read leaves alone has a value.
  ppg_SetDefaults(definition);
  using enum PostReadResult;
  const PostReadResult result = ppg_ReadDefinition(filePath, false, definition);
  // With any other result the definition counts as changed from the start, and Save is enabled
  // when the dialog opens. AcceptsOldVersion then gets (true, false) for OldFile, (false, true)
  // for OldMacros and (true, true) otherwise, which shows both pairs of versions.
  modified = result != Current && result != CannotRead;
  return !modified || AcceptsOldVersion(result != OldMacros, result != OldFile);
}

bool CPPGPropertySheet::AcceptsOldVersion(bool oldFile, bool oldMacros) const {
  QStringList lines{NumberedText(106, "Version Information")};
  if (oldFile) {
    lines << Version(107, "File Version : ", definition.INFORMATION_Version)
          << Version(108, "QXPost Version : ", kPostFileVersion);
  }
  if (oldMacros) {
    lines << Version(159, "Macro version :", definition.INFORMATION_MacroVersion)
          << Version(149, "QXPostMacro Version:", kPostMacroVersion);
  }
  return Agrees((lines << NumberedText(160, "Default")).join('\n'));
}

void CPPGPropertySheet::FillPages() {
  for (PostPage *page : postPages) page->Fill(definition);
}

Status CPPGPropertySheet::CollectPages() {
  return status_Guard([this] {
    // The pages append their macros, so the old ones must go first. Cutting comes before the
    // registration, so that the samples are made from the texts as they will be saved.
    ppg_ClearBlocks(definition);
    ppg_SetCurrentVersions(definition);
    for (PostPage *page : postPages) page->Collect(definition);
    CutToWidths(definition);
    PpgTabUtil_RegisterVariables(definition, valueTable, valueSlots);
    PpgTabUtil_PrepareValues(definition, PostPhase::Samples, valueTable);
    return Status::Ok;
  });
}

void CPPGPropertySheet::OnInitDialog() {
  QPushButton &close = ButtonWithId(kIdApply);
  close.parentWidget()->layout()->addWidget(&close);  // last in the row
  close.setEnabled(true);
  // Enter in a field must neither close the editor nor, below, start "Save As...".
  close.setAutoDefault(false);
  ButtonWithId(kIdCancel).setAutoDefault(false);
  UpdateSaveButton();
  variablesList = new CPPGVariablesListDlg(explanationTable, this);
}

void CPPGPropertySheet::OnHelp() { ShowHelp(Application::Get().GetHelpFilePath(), helpContextId); }

void CPPGPropertySheet::MarkModified() {
  modified = true;
  UpdateSaveButton();
}

void CPPGPropertySheet::UpdateSaveButton() { ButtonWithId(kIdOk).setEnabled(modified); }

void CPPGPropertySheet::OnSave() {
  if (TakePages()) Write(filePath);
}

void CPPGPropertySheet::OnSaveAs() {
  if (!TakePages()) return;
  FileDialog dialog(FileDialog::Save, {{tr("Output File(*.spm)"), {"spm"}}}, filePath);
  dialog.setWindowTitle(NumberedText(103, "Output Spm Filename"));
  const std::optional<std::string> path = dialog.Ask();
  if (!path || !Write(*path)) return;
  // Reached only after a finished write; after a cancel or an error the sheet stays with its old
  // file.
  filePath = *path;
  setWindowTitle(GeneratorCaption() + QFileInfo(QString::fromStdString(filePath)).fileName());
}

bool CPPGPropertySheet::Write(const std::string &path) {
  const Status collected = CollectPages();
  // The texts are cut by now: with a width of 4, "G01 //x" has become "G01 " and passes.
  if (const std::optional<std::string> text = TextWithComment(definition)) {
    ShowMessage({tr("Only a macro may hold \"//\". Please change this text: %1").arg(ShownText(*text))});
    return false;
  }
  if (collected != Status::Ok || ppg_WriteDefinition(path, definition) != Status::Ok) {
    ShowMessage({NumberedText(126, "Writing error!!") + '\n' + QString::fromStdString(path)});
    return false;
  }
  // A failure returns before this, so unsaved changes keep Save enabled and closing still asks
  // about them.
  modified = false;
  UpdateSaveButton();
  return true;
}

void CPPGPropertySheet::OnCloseEditor() {
  if (modified && !Agrees(NumberedText(125, "Data(s) have changed.\nDo you want to exit?"))) return;
  HideVariablesList();
  // The result is kIdOk even when changes are dropped, so it does not tell the caller that the
  // file was saved.
  EndDialog(kIdOk);
}

void CPPGPropertySheet::AttachVariablesList(QWidget &edit) {
  // The list is null before OnInitDialog and again once the destructor has begun; a focus event
  // then does nothing here.
  if (variablesList) variablesList->Bind(edit);
}

void CPPGPropertySheet::RebindVariablesList() { variablesList->Rebind(); }

void CPPGPropertySheet::PlaceVariablesList(QPoint point) {
  // A position other than the stored one means that the user has moved the list, so it stays
  // there. What is stored is pos(), not the point, because the window system may have adjusted the
  // move.
  if (listPlace && variablesList->pos() != *listPlace) return;
  variablesList->move(point);
  listPlace = variablesList->pos();
}

void CPPGPropertySheet::ShowVariablesList() { variablesList->show(); }

void CPPGPropertySheet::HideVariablesList() {
  if (variablesList) variablesList->hide();
}
