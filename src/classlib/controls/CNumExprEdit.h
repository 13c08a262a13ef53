// No program runs this.
//
// CNumExprEdit: a field that replaces "2+3*4=" by 14 when the "=" is typed.
//
// It knows + - * / ^ ! and parentheses, and takes a comma for the point. Equal operators go from the left, ^ and ! too,
// so 2^3^2 is 64. A "-" that follows no number is the sign of the next one, so -2^2 is 4.
#pragma once

#include <QLineEdit>

class CNumExprEdit : public QLineEdit {
 public:
  explicit CNumExprEdit(QWidget *parent = nullptr);

  // Empty after a failure, which it has reported, or when the user declines a long factorial.
  static QString Evaluate(const QString &expression);

 private:
  void keyReleaseEvent(QKeyEvent *event) override;
};
