#include "classlib/controls/CNumExprEdit.h"

#include <QKeyEvent>
#include <QRegularExpression>
#include <cmath>

#include "cfiles/base/host/appsup.h"
#include "classlib/Language.h"
#include "classlib/messages.h"

namespace {

constexpr int kLongestText = 1023, kLongFactorial = 1000;

// Each routine reads the longest expression of its rank from the front.
class Calculator {
 public:
  explicit Calculator(QString expression) : rest(std::move(expression)) {}

  Status Whole(double &value) {
    QX_TRY(Sum(value));
    return rest.isEmpty() && std::isfinite(value) ? Status::Ok : Status::BadArgument;
  }

 private:
  bool Take(char sign) {
    if (!rest.startsWith(sign) || (sign == '-' && !afterNumber)) return false;
    rest.remove(0, 1);
    afterNumber = false;
    return true;
  }

  Status Sum(double &value) {
    QX_TRY(Product(value));
    for (bool minus = false; (minus = Take('-')) || Take('+');) {
      double term = 0;
      QX_TRY(Product(term));
      value += minus ? -term : term;
    }
    return Status::Ok;
  }

  Status Product(double &value) {
    QX_TRY(Power(value));
    for (bool divide = false; (divide = Take('/')) || Take('*');) {
      double factor = 0;
      QX_TRY(Power(factor));
      if (divide && factor == 0) return Status::DivisionByZero;
      value = divide ? value / factor : value * factor;
    }
    return Status::Ok;
  }

  Status Power(double &value) {
    QX_TRY(Operand(value));
    for (bool factorial = false; (factorial = Take('!')) || Take('^');) {
      double exponent = 0;
      QX_TRY(factorial ? Factorial(value) : Operand(exponent));
      if (!factorial) value = std::pow(value, exponent);
    }
    return Status::Ok;
  }

  static Status Factorial(double &value) {
    const Message question{.text = tr("This operation can take long time.\nAre You sure You want to continue?"),
                           .icon = MessageIcon::Information,
                           .buttons = MessageButtons::YesNo,
                           .title = tr("Confirm operation")};
    if (value >= kLongFactorial && ShowMessage(question) != Answer::Yes) return Status::Aborted;
    const double last = std::exchange(value, 1);
    for (int factor = 2; factor <= last && std::isfinite(value); ++factor) value *= factor;
    return std::isfinite(value) ? Status::Ok : Status::BadArgument;
  }

  Status Operand(double &value) {
    if (Take('(')) {
      QX_TRY(Sum(value));
      return Take(')') ? Status::Ok : Status::BadArgument;
    }
    static const QRegularExpression number("^-?\\d*\\.?\\d*");
    const QString digits = number.match(rest).captured();
    rest.remove(0, digits.size());
    afterNumber = true;
    value = digits.toDouble();
    return digits.isEmpty() ? Status::BadArgument : Status::Ok;
  }

  QString rest;
  bool afterNumber = false;
};

}  // namespace

CNumExprEdit::CNumExprEdit(QWidget *parent) : QLineEdit(parent) { setMaxLength(kLongestText); }

QString CNumExprEdit::Evaluate(const QString &expression) {
  if (expression.isEmpty() || expression == "=") return expression;
  const QString bare = expression.chopped(expression.endsWith('=') ? 1 : 0).remove(' ').replace(',', '.');
  if (bare.isEmpty()) return {};
  double value = 0;
  if (const Status status = Calculator(bare).Whole(value); status != Status::Ok) {
    if (status != Status::Aborted) static_cast<void>(appsup_ReportError(status));
    return {};
  }
  return QString::number(value, 'f').remove(QRegularExpression("\\.?0*$"));
}

void CNumExprEdit::keyReleaseEvent(QKeyEvent *event) {
  if (event->key() == Qt::Key_Equal && text().endsWith('=')) {
    if (const QString result = Evaluate(text()); !result.isEmpty()) setText(result);
  }
  QLineEdit::keyReleaseEvent(event);
}
