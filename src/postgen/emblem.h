// The generator's picture, on kPictureCanvas: a program on a screen, on its way to a milling machine.
#pragma once

class QPainter;

void DrawGeneratorEmblem(QPainter &painter);
// The generator's mark, on kIconCanvas: the G of a program.
void DrawGeneratorMark(QPainter &painter);
