// Before 4th-axis machining: is the rotary axis where a machine can have it, and the part on it? The user is asked
// where it is not, unless QRX_NOROTARYAXISCHECK is set. Both say whether to go on.
#pragma once

class PartModel;

// A machine with three axes gets a fourth without a question: through the middle of the part, along its longer side.
bool rotary_CheckAxis(PartModel &part);
bool rotary_CheckPartOnAxis(const PartModel &part);
