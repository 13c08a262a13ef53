// Mouse and keys. The events come in through the window system's door, so they respect modality, grabs and shortcuts.
// Each call plans its events (Later).
#pragma once

#include <QKeyCombination>

#include "drive/targets.h"

void MoveMouse(const Target &target, Qt::KeyboardModifiers modifiers = {});
void Click(const Target &target, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers modifiers = {});
void DoubleClick(const Target &target, Qt::KeyboardModifiers modifiers = {});
void Drag(const Target &from, const Target &to, Qt::MouseButton button, Qt::KeyboardModifiers modifiers);
void TurnWheel(const Target &target, int notches);

// Makes the widget's window the active one, and gives the widget the keyboard.
void Focus(QWidget &widget);
// To the widget with the keyboard in the front window, or in this one.
void PressKey(QKeyCombination key, QWidget *window = nullptr);
void TypeText(const QString &text, QWidget *window = nullptr);
