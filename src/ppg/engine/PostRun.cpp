#include "ppg/engine/PostRun.h"

#include <algorithm>

#include "ppg/engine/PostBlock.h"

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

void PostRun::Note(const std::string &text) {
  if (std::ranges::count(notes, text) == 0) notes.push_back(text);
}

void PostRun::ListRecordNumber() {
  if (listing) listing->Write(std::to_string(file.recordNumber++) + '\t');
}
