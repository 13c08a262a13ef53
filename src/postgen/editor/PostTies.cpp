/*
 * Joins a list of lines into one text for an edit; saving appends, so a second save without
 * clearing would add the text twice.
 */
#include "postgen/editor/PostTies.h"

#include "cfiles/base/text/text.h"

Tie<PostDefinition> Lines(std::string &member, PostLines PostDefinition::*field) {
  return {[&member, field](const PostDefinition &definition) {
            member.clear();
            for (const std::string &line : definition.*field) member.append(line).append(kLineEnd);
          },
          [&member, field](PostDefinition &definition) { array_Append(member, definition.*field); }};
}
