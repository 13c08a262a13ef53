#include "classlib/help.h"

#include <QApplication>
#include <QDialog>
#include <QFileInfo>
#include <QLayout>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpression>
#include <QTextBrowser>

#include "classlib/Language.h"
#include "classlib/controls/Control.h"
#include "classlib/look/Look.h"
#include "classlib/messages.h"

namespace {

QString TopicPath(const QString &file, const QString &topic) {
  const QFileInfo info(file);
  return info.absolutePath() + '/' + info.completeBaseName() + '/' + topic + ".html";
}

// The page to show for this file: the file itself or, if it only leads on to a heading of another page, that heading,
// as in a browser.
QUrl PlaceOf(const QString &path) {
  const QUrl page = QUrl::fromLocalFile(path);
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return page;
  static const QRegularExpression refresh("http-equiv=\"refresh\" content=\"0; url=([^\"]+)\"");
  const QRegularExpressionMatch match = refresh.match(QString::fromUtf8(file.readAll()));
  return match.hasMatch() ? page.resolved(QUrl(match.captured(1))) : page;
}

class HelpWindow : public QDialog {
 public:
  // A modal dialog blocks every window but its own.
  HelpWindow() : QDialog(QApplication::activeModalWidget()), browser(new QTextBrowser) {
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_QuitOnClose, false);
    connect(qApp, &QCoreApplication::aboutToQuit, this, &QObject::deleteLater);
    auto *across = new QHBoxLayout;
    across->setSpacing(Em(0.5));
    AddButton(*across, tr("&Contents"), [this] { browser->setSource(QUrl("index.html")); });
    QPushButton *back = AddButton(*across, tr("&Back"), [this] { browser->backward(); });
    QPushButton *forward = AddButton(*across, tr("&Forward"), [this] { browser->forward(); });
    connect(browser, &QTextBrowser::backwardAvailable, back, &QWidget::setEnabled);
    connect(browser, &QTextBrowser::forwardAvailable, forward, &QWidget::setEnabled);
    across->addStretch();
    auto *down = new QVBoxLayout(this);
    down->setContentsMargins(QMargins() + Em(0.5));
    down->addLayout(across);
    down->addWidget(browser);
    connect(browser, &QTextBrowser::sourceChanged, this, [this] { setWindowTitle(browser->documentTitle()); });
    browser->document()->setDocumentMargin(Em(1));
    resize(Em(44), Em(40));
  }

  void Open(const QUrl &place) {
    browser->setSource(place);
    show();
    raise();
    activateWindow();
    browser->setFocus();
  }

 private:
  QPushButton *AddButton(QLayout &bar, const QString &text, const Action &action) {
    auto *button = new QPushButton(text);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, action);
    bar.addWidget(button);
    return button;
  }

  QTextBrowser *browser;
};

}  // namespace

QString HelpFilePath(const QString &name) {
  const QString plain = QCoreApplication::applicationDirPath() + "/Help/" + name, translated = plain + LanguageCode();
  return (QFileInfo(translated).isDir() ? translated : plain) + ".chm";
}

bool HasHelp(const QString &file, int context) { return QFileInfo(TopicPath(file, QString::number(context))).isFile(); }

void ShowHelp(const QString &file, const QString &topic) {
  static QPointer<HelpWindow> window;
  const QString path = TopicPath(file, topic);
  if (!QFileInfo(path).isFile()) {
    ShowMessage({tr("This page of the help is missing:\n%1").arg(path)});
    return;
  }
  if (window && window->parentWidget() != QApplication::activeModalWidget()) delete window;
  if (!window) window = new HelpWindow;
  window->Open(PlaceOf(path));
}

void ShowHelp(const QString &file, int context) { ShowHelp(file, QString::number(context)); }
