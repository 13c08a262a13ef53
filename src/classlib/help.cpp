/*
 * Shows help topics, which are HTML files in a folder, in a window with its own browser. ShowHelp
 * turns file and topic into a path, PlaceOf follows a page that only leads on, and the window
 * loads the result. A search goes through the browser as an address with a query, for which
 * loadResource builds the page. There is one window at most, reused until it is closed or the
 * active modal dialog is another.
 */
#include "classlib/help.h"

#include <QApplication>
#include <QDialog>
#include <QFileInfo>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpression>
#include <QShortcut>
#include <QTextBrowser>

#include "classlib/Language.h"
#include "classlib/controls/Control.h"
#include "classlib/helpsearch.h"
#include "classlib/look/Look.h"
#include "classlib/messages.h"

namespace {

QString TopicPath(const QString &file, const QString &topic) {
  // "/app/Help/Mill.chm" and "12" give "/app/Help/Mill/12.html"; the .chm itself need not exist.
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
  // The link is relative to the page: "cut.html#depth" found in "/h/12.html" leads to
  // "/h/cut.html#depth".
  return match.hasMatch() ? page.resolved(QUrl(match.captured(1))) : page;
}

// Shows what a search has found as a page of its own, whose address has the words: so Back leads to it again.
class HelpBrowser : public QTextBrowser {
 public:
  void Search(const QString &typed) {
    QUrl results("search.html");
    // Encoded, so that signs such as "#" or "%" in the words stay part of the query; loadResource
    // decodes them.
    results.setQuery(QUrl::toPercentEncoding(typed));
    setSource(results);
  }

 private:
  QVariant loadResource(int type, const QUrl &name) override {
    if (!name.hasQuery()) return QTextBrowser::loadResource(type, name);
    return FindInHelp(QFileInfo(name.toLocalFile()).path(), name.query(QUrl::FullyDecoded));
  }
};

class HelpWindow : public QDialog {
 public:
  // A modal dialog blocks every window but its own.
  HelpWindow() : QDialog(QApplication::activeModalWidget()), browser(new HelpBrowser) {
    setAttribute(Qt::WA_DeleteOnClose);
    // The program may end with its last other window though the help is still open.
    setAttribute(Qt::WA_QuitOnClose, false);
    // Without a modal dialog the window has no parent that would delete it.
    connect(qApp, &QCoreApplication::aboutToQuit, this, &QObject::deleteLater);
    auto *across = new QHBoxLayout;
    across->setSpacing(Em(0.5));
    AddButton(*across, tr("&Contents"), [this] { browser->setSource(QUrl("index.html")); });
    QPushButton *back = AddButton(*across, tr("&Back"), [this] { browser->backward(); });
    QPushButton *forward = AddButton(*across, tr("&Forward"), [this] { browser->forward(); });
    connect(browser, &QTextBrowser::backwardAvailable, back, &QWidget::setEnabled);
    connect(browser, &QTextBrowser::forwardAvailable, forward, &QWidget::setEnabled);
    across->addStretch();
    AddSearch(*across);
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
    // Otherwise Return in the search field would press a button of the dialog too.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, action);
    bar.addWidget(button);
    return button;
  }

  void AddSearch(QLayout &bar) {
    auto *field = new QLineEdit;
    auto *label = new QLabel(tr("&Search"));
    label->setBuddy(field);
    field->setMaxLength(100);
    connect(field, &QLineEdit::returnPressed, browser, [this, field] { browser->Search(field->text()); });
    new QShortcut(QKeySequence::Find, this, [field] {
      field->setFocus();
      field->selectAll();
    });
    bar.addWidget(label);
    bar.addWidget(field);
  }

  HelpBrowser *browser;
};

}  // namespace

// For "Mill" and the code "de" the folder Help/Millde decides: if it is there, the result is
// Help/Millde.chm, otherwise Help/Mill.chm.
QString HelpFilePath(const QString &name) {
  const QString plain = QCoreApplication::applicationDirPath() + "/Help/" + name, translated = plain + LanguageCode();
  return (QFileInfo(translated).isDir() ? translated : plain) + ".chm";
}

// Makes the same test as ShowHelp, which has no missing page to report when this is true.
bool HasHelp(const QString &file, int context) { return QFileInfo(TopicPath(file, QString::number(context))).isFile(); }

void ShowHelp(const QString &file, const QString &topic) {
  static QPointer<HelpWindow> window;
  const QString path = TopicPath(file, topic);
  // Tested before the window is touched, so that a missing topic leaves an open page as it is.
  if (!QFileInfo(path).isFile()) {
    ShowMessage({tr("This page of the help is missing:\n%1").arg(path)});
    return;
  }
  // One that was closed only waits for being deleted.
  if (window && (window->isHidden() || window->parentWidget() != QApplication::activeModalWidget())) delete window;
  // The pointer is null on the first call, after the window has deleted itself and after the
  // delete above.
  if (!window) window = new HelpWindow;
  window->Open(PlaceOf(path));
}

void ShowHelp(const QString &file, int context) { ShowHelp(file, QString::number(context)); }
