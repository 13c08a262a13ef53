// Starting and stopping the simulation kit, and hearing of its clashes. The process has one kit.
//
// The environment may set LI_DIR (the kit's messages), LI_DEBUG, LI_FREE_LIST, LI_THREADS (how many work at the same
// time), and LI_JOURNAL: a file into which the kit notes its sessions.
#pragma once

#include <span>
#include <string_view>

#include "kits/simkit/LiKit.h"

LiResult KitConfig_Start();
LiResult KitConfig_Stop();

// The window driver's text handler: keeps the text, and passes it on to the handler that was there before.
void KitConfig_TextHook(std::string_view text);

// The clashes that the kit has reported since the last reset, in the order of their cuts.

enum class ClashPartner { Neither = 0, Tool = 1, Holder = 2 };

void KitClash_OnEvent(int event, const LiEvent &record);
void KitClash_Reset();
std::span<const LiEvent> KitClash_Reported();
// Which of the two has clashed. Either may be null.
ClashPartner KitClash_Classify(const LiEvent &clash, const LiPrimitive *tool, const LiPrimitive *holder);
