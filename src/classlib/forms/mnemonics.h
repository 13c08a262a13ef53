// Keys for Alt, found from the texts as they stand in the user's language.
#pragma once

class QWidget;

// Gives the buttons and labels of a window a key each, as far as their letters go; an "&" in a text stays. No two that
// can be seen together get the same.
void AssignMnemonics(QWidget &window);
