/*
 * Sets an expression in the field, sends it the release of the equals key, and compares the text
 * it then holds and the messages it caused.
 */
#include "classlib/controls/CNumExprEdit.h"

#include <QKeyEvent>

#include "classlib/TestApplication.h"
#include "support/check.h"

namespace {

QString Typed(const QString &text) {
  CNumExprEdit field;
  field.setText(text);
  QKeyEvent release(QEvent::KeyRelease, Qt::Key_Equal, {});
  QApplication::sendEvent(&field, &release);
  return field.text();
}

TEST(CNumExprEdit, CalculatesFromTheLeft) {
  TestApplication application;
  // Multiplication comes before addition, but equal ranks go from the left: 2^3^2 is 8^2 = 64. A
  // sign binds before a power, so -2^2 is 4, and without "=" nothing is calculated.
  const std::pair<const char *, const char *> cases[] = {
      {"2+3*4=", "14"}, {"(2+3) * 4=", "20"}, {"2-3-4=", "-5"}, {"2^3^2=", "64"},  {"3!+1=", "7"}, {"2^3!=", "40320"},
      {"1,5*2=", "3"},  {"10/4=", "2.5"},     {"-2^2=", "4"},   {"2--98=", "100"}, {"1-1=", "0"},  {"1+1", "1+1"}};
  for (const auto &[expression, value] : cases) EXPECT_EQ(Typed(expression), value);
  EXPECT_EQ(application.TakeMessages(), Texts{});
}

TEST(CNumExprEdit, AFailureIsReportedAndLeavesTheText) {
  TestApplication application;
  // 171! is the first factorial too large for a double.
  for (const char *text : {"5/0=", "5+=", "(1+2)-3=", "1.2.3+1=", "2a+1=", "(1=", "171!=", "1000!="}) {
    EXPECT_EQ(Typed(text), text);
    EXPECT_EQ(application.TakeMessages().size(), 1) << text;
  }
}

}  // namespace
