// FennPrint's icon and its About box.
#pragma once

#include <QDialog>
#include <QIcon>

QIcon ProgramIcon();

class CAboutDlg : public QDialog {
 public:
  explicit CAboutDlg(QWidget *parent);
};
