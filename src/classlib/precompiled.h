// Compiled once and used by every target with windows. Keep the list short; sources still include what they use.
#pragma once

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QLayout>
#include <QPainter>
#include <QPainterPath>
#include <QPushButton>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>
