/*
 * Fills a run's variable table on construction and then collects its messages: remarks go straight
 * to the listing, if there is one, while notes and error reasons are kept once each, however often
 * they occur.
 */
#include "ppg/engine/PostRun.h"

#include <algorithm>

#include "ppg/engine/PostBlock.h"

namespace {

void AddOnce(const std::string &text, std::vector<std::string> &texts) {
  if (std::ranges::count(texts, text) == 0) texts.push_back(text);
}

}  // namespace

PostRun::PostRun(PostDefinition &post, OutputFile &ncFile, OutputFile *listingFile)
    : definition(post), nc(ncFile), listing(listingFile) {
  PpgTabUtil_RegisterVariables(definition, table, slots);
  PpgTab_AddRunTimeVariables(definition, table, slots);
  PpgTabUtil_PrepareValues(definition, PostPhase::RunStart, table);
  post_NextSequenceNumber(*this);
}

void PostRun::Remark(std::string_view text) {
  if (!listing) return;
  listing->WriteLine(text);
  listing->WriteLine("");
}

void PostRun::Note(const std::string &text) { AddOnce(text, notes); }

void PostRun::CountError(const std::string &reason) {
  Remark(reason);
  // A repeated reason is kept once, but the error still counts each time.
  AddOnce(reason, reasons);
  CountError();
}

void PostRun::ListRecordNumber() {
  if (listing) listing->Write(std::to_string(file.recordNumber++) + '\t');
}
