/*
 * Brings the simulation kit up in a fixed order and receives two kinds of news from it, texts and
 * clashes. Both callbacks are hooked in before LiStart, so what the kit reports while starting is
 * heard too. Texts are kept and passed along, while clashes gather in a list that the caller
 * reads, classifies and resets.
 */
#include "MWorksInterface/KitConfig.h"

#include <cstdlib>
#include <vector>

namespace {

constexpr int kModules = 37;

LiTextHandler previousTextHandler = nullptr;
std::string keptText;
std::vector<LiEvent> clashes;

bool SetFile(LiControl control, const std::string &path, LiFileMode mode) {
  const std::shared_ptr<LiFile> file = LiFileOpen(path, mode);
  if (file) LiControlSet(control, file);
  return file != nullptr;
}

void ReadEnvironment() {
  if (const char *folder = std::getenv("LI_DIR"))
    SetFile(LiControl::MessageFile, folder + std::string("/messages/english/diagnos"), LiFileMode::Read);
  if (const char *level = std::getenv("LI_DEBUG")) LiControlSet(LiControl::DebugLevel, std::atoi(level));
  if (const char *length = std::getenv("LI_FREE_LIST")) LiControlSet(LiControl::FreeList, std::atoi(length));
  if (const char *count = std::getenv("LI_THREADS")) LiControlSet(LiControl::Threads, std::atoi(count));
}

void HookWindowDriver() {
  LiDriver &driver = *LiDriverFind("lidrvwin");
  LiDriverSelect(driver);
  // The earlier handler is kept for KitConfig_TextHook to call. This must run once only: a second
  // time would store the hook as its own predecessor, and it would call itself without end.
  previousTextHandler = std::exchange(driver.textHandler, KitConfig_TextHook);
}

void OpenJournal() {
  const char *path = std::getenv("LI_JOURNAL");
  // The journal is switched on only when its file could be opened.
  if (path && SetFile(LiControl::JournalFile, path, LiFileMode::Write)) LiControlSet(LiControl::JournalOn, true);
}

}  // namespace

LiResult KitConfig_Start() {
  if (const LiResult result = LiInitialise(); result != LiResult::Ok) return result;
  for (int module = 1; module <= kModules; ++module) LiModuleInstall(module);
  ReadEnvironment();
  LiControlSet(LiControl::DriverSwitch, true);
  HookWindowDriver();
  LiSetEventCallback(KitClash_OnEvent);
  // Kept until the journal has been opened, which happens whether or not the start succeeded.
  const LiResult result = LiStart();
  OpenJournal();
  return result;
}

// The kit has the only pointers to its files, so they close with it.
LiResult KitConfig_Stop() { return LiEnd(); }

void KitConfig_TextHook(std::string_view text) {
  keptText = text;
  if (previousTextHandler) previousTextHandler(keptText);
}

void KitClash_OnEvent(int event, const LiEvent &record) {
  if (event == kLiClashEvent) clashes.push_back(record);
}

void KitClash_Reset() { clashes.clear(); }

// The span looks into the list itself, so it is void after the next clash or reset.
std::span<const LiEvent> KitClash_Reported() { return clashes; }

ClashPartner KitClash_Classify(const LiEvent &clash, const LiPrimitive *tool, const LiPrimitive *holder) {
  // The check for null keeps an absent part from matching a clash in which one side is null. The
  // tool is asked first, so a clash between tool and holder counts as the tool's.
  const auto took = [&](const LiPrimitive *part) { return part && (clash.first == part || clash.second == part); };
  return took(tool) ? ClashPartner::Tool : took(holder) ? ClashPartner::Holder : ClashPartner::Neither;
}
