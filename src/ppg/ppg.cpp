/*
 * Handles a PostDefinition through the key tables of ppg_Sections: setting defaults, clearing
 * macros and searching texts all visit the keys of one kind and reach the member through its
 * pointer. A new key in the tables is therefore covered here without further code, while a member
 * without a key needs a line of its own.
 */
#include "ppg/ppg.h"

#include <algorithm>
#include <utility>

#include "ppg/MStr.h"
#include "ppg/PostKeys.h"

namespace {

// Calls `visit` for each key of that kind.
template <class Kind, class Visit>
void ForEachKey(Visit &&visit) {
  for (const PostSection &section : ppg_Sections()) {
    for (const PostKey &key : section.keys) {
      if (const Kind *kind = std::get_if<Kind>(&key.kind)) visit(*kind);
    }
  }
}

template <class Kind>
void SetDefaultsOf(PostDefinition &definition) {
  ForEachKey<Kind>([&](const Kind &key) {
    if (key.initial) definition.*key.member = *key.initial;
  });
}

}  // namespace

Owned<PostDefinition> ppg_CreateDefinition() { return MakeOwned<PostDefinition>(); }

// The caller's pointer is null before the delete runs, so a second call does nothing.
void ppg_FreeDefinition(PostDefinition *&definition) { delete std::exchange(definition, nullptr); }

void ppg_SetDefaults(PostDefinition &definition) {
  SetDefaultsOf<PostIntKey>(definition);
  SetDefaultsOf<PostRealKey>(definition);
  SetDefaultsOf<PostTextKey>(definition);
  // Has no key, as it is not stored in the file, so the loops above can't reach it.
  definition.CIRCLE_Plane = PostPlane::XY;
}

void ppg_ClearBlocks(PostDefinition &definition) {
  ForEachKey<PostBlockKey>([&](const PostBlockKey &key) { array_Clear(definition.*key.member); });
}

bool ppg_Mentions(const PostLines &lines, std::string_view name) {
  return std::ranges::any_of(lines, [&](const std::string &line) { return MStr_Holds(line, name); });
}

bool ppg_Mentions(const PostDefinition &definition, std::string_view name) {
  bool found = false;
  ForEachKey<PostTextKey>([&](const PostTextKey &key) { found |= MStr_Holds(definition.*key.member, name); });
  ForEachKey<PostBlockKey>([&](const PostBlockKey &key) { found |= ppg_Mentions(definition.*key.member, name); });
  return found;
}

// A macro without lines has no text either, but a line of blanks counts as text.
bool ppg_HasText(const PostLines &lines) { return !std::ranges::all_of(lines, &std::string::empty); }
