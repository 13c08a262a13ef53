// The mark of the program: a cutter in the ring of a Q.
#pragma once

class QPainter;

// On kIconCanvas, and for the splash on kPictureCanvas.
void DrawProgramMark(QPainter &painter);
void DrawProgramEmblem(QPainter &painter);
