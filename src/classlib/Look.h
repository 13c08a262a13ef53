// The look that all windows share.
#pragma once

// Sets the application's style, colours and font.
void ApplyLook();
