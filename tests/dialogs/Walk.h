// A user who goes through a sheet without knowing it: its pages, their controls, and what a control shows.
#pragma once

#include <QWidget>
#include <string>
#include <vector>

// The pages that hold no others, in the order of their tabs.
std::vector<QWidget *> InnermostPages(const QWidget &window);

// What the user can work with in the pages that are in view, but for the sheet's own buttons.
std::vector<QWidget *> UsableControls(const QWidget &window);
int IdOf(const QWidget &control);

// A control is told from those with the same id on other pages by its place among all controls of the window.
int PlaceOf(const QWidget &control);
QWidget &ControlAt(const QWidget &window, int place);

// A text, a choice or a position; for a spin the text of its field.
QString ShownValue(const QWidget &control);

bool IsNumberField(const QWidget &control);
bool IsChoice(const QWidget &control);

// Gives a control that is no choice another value, a field `number` if it will have it. False when nothing changes it.
bool ChangeValue(QWidget &control, int number);
// As DoSteps, on this very control. The step lacks the id: "type", "2,5".
void DoStepOn(QWidget &control, const std::string &verb, const std::string &rest = {});
