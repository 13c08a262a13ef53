#pragma once

#include <QStringList>
#include <QTranslator>

// A wordy language. Sentences stay as they are, so that messages can still be told.
class LongLabels : public QTranslator {
  QString translate(const char *context, const char *english, const char *, int) const override {
    const QString text = english, letters = QString(english).remove('&');
    const bool ours = QStringList{"QObject", "QDialog"}.contains(context);
    if (!ours || text.endsWith('.') || text.endsWith('!')) return {};
    return text + (' ' + letters).left((letters.size() + 1) / 2);
  }
  bool isEmpty() const override { return false; }
};
