/*
 * Shows the texts of an operation for editing and writes name, program number and comments back
 * after OK. Shown turns a stored text into what the fields display, and Store reverses that for a
 * text that differs from what was displayed.
 */
#include "cfiles/base/text/text.h"
#include "classlib/controls/Text.h"
#include "classlib/forms/CDialog.h"
#include "dialogs/SheetFrame.h"
#include "dialogs/settings/settings.h"

namespace {

// Line breaks are CR LF in the record.
QString Shown(const std::string &stored) {
  return QString::fromStdString(text_Cp1252ToUtf8(stored)).replace("\r\n", "\n");
}

void Store(QString shown, std::string &stored) {
  // Comparing in displayed form spares texts that wouldn't survive the round trip: a stored lone
  // LF would come back as CR LF although nobody touched it. `shown` is taken by value because
  // replace changes it in place.
  if (shown != Shown(stored)) stored = text_Utf8ToCp1252(shown.replace("\n", "\r\n").toStdString());
}

class OperationPropertiesDlg : public CDialog<> {
 public:
  explicit OperationPropertiesDlg(const OperationProperties &given)
      : CDialog(tr("Machining Operation Properties"), SheetFrame::Get()),
        name(Shown(given.name)),
        programNumber(Shown(given.programNumber)),
        comments(Shown(given.comments)),
        outputFile(QString::fromStdString(given.outputFile)),
        outputDate(Shown(given.outputDate)) {
    SetHelpID(1280);
  }

  // The dialog's own copies, which the caller reads after OK. The path skips Shown because it is
  // UTF-8 already.
  QString name, programNumber, comments, outputFile, outputDate;

 private:
  Dialog Describe() override {
    constexpr int kLongestComment = 512;
    const Group names{tr("Operation"),
                      {{Label(tr("Name:")), Text(1482, name)}, {Label(tr("Program #:")), Text(1485, programNumber)}}};
    const Group remarks{tr("Comments to Output"), {{Text(1449, comments).Lines(kLongestComment)}}};
    const Group output{tr("Last Output"),
                       {{Label(tr("Previously Output To File")), Text(1483, outputFile).ReadOnly().Wide()},
                        {Label(tr("Previously Output On")), Text(1484, outputDate).ReadOnly()}}};
    return {{{names, remarks, output}}};
  }
};

}  // namespace

bool EditOperationProperties(OperationProperties &properties) {
  OperationPropertiesDlg dialog(properties);
  if (dialog.DoModal() != kIdOk) return false;
  Store(dialog.name, properties.name);
  Store(dialog.programNumber, properties.programNumber);
  Store(dialog.comments, properties.comments);
  return true;
}
