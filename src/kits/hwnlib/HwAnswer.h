// The messages of hwtranslate, taken into a model.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "kits/hwnlib/HwNlib.h"
#include "kits/hwnlib/wire.h"

// For a point, a curve or a face. A face that is not sound counts as lost, and such a curve or point is passed over.
// ReadFailed for another kind, and for bytes that are too few or too many.
Status HwTakeEntity(HwMessage kind, InputFile &bytes, HwNlibModel &model);
