// The look that all windows share: flat, light, one accent colour, and every distance a multiple of the font's height.
// Widgets that paint themselves take their colours and shapes from here.
#pragma once

#include <QColor>
#include <QRectF>

class QPainter;

// The Qt property that gives a button the colour of the default button, without Enter pressing it.
inline constexpr char kAccentProperty[] = "accent";

// Sets the application's style, colours and font.
void ApplyLook();

// The height of so many lines of text, in pixels.
int Em(double lines);

// In lines of text.
inline constexpr double kFieldHeight = 1.42;

inline constexpr QColor kAccentColor{0x1B, 0x68, 0xC4}, kTextColor{0x1F, 0x27, 0x30}, kQuietTextColor{0x56, 0x61, 0x6E},
    kDisabledTextColor{0x9B, 0xA3, 0xAD}, kWindowColor{0xEE, 0xF1, 0xF4}, kPaperColor{0xF5, 0xF7, 0xFA},
    kOutlineColor{0xAE, 0xB7, 0xC2}, kHairlineColor{0xD9, 0xDE, 0xE4}, kHoverColor{0xE8, 0xF0, 0xFA},
    kPressedColor{0xD2, 0xE1, 0xF4}, kWarningColor{0xE5, 0x94, 0x0E}, kErrorColor{0xCF, 0x35, 0x2E};
// The colours of pictures and icons: the part, the stock, and what a choice is about.
inline constexpr QColor kPartColor{0xC5, 0xCE, 0xD9}, kStockColor{0xF8, 0xEC, 0xD2}, kChosenColor{0xE2, 0x62, 0x12};

// A rectangle with round corners and a line of one pixel inside its edge.
void DrawPanel(QPainter &painter, const QRectF &box, const QColor &fill, const QColor &outline);
// A short row of dots in the middle of the box, by which a bar is dragged.
void DrawGrip(QPainter &painter, const QRect &box, Qt::Orientation along);
// An up or down arrow in the middle of the box.
void DrawChevron(QPainter &painter, const QRectF &box, Qt::ArrowType direction, bool enabled);
