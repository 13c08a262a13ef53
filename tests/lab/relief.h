// A cut stock from above, in colours of its height.
#pragma once

#include "cfiles/strategies/judge/Needles.h"
#include "lab/Image.h"

Image PictureOf(const Needles &stock);
