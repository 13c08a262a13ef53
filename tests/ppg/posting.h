// Posting in memory, with definitions that a test changes in a line.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ppg/post.h"

inline constexpr const char *kShippedPosts[] = {"IsoMill-mm", "IsoMill-inch", "IsoMillRotary-mm"};

std::string ShippedPostPath(std::string_view name);
// As a post run reads them.
Owned<PostDefinition> ReadPost(const std::string &path);
Owned<PostDefinition> ShippedPost(std::string_view name);

// "GENERAL_Mode = 1" sets a value, "END_ProgramCode = M05 | M30" all lines of a macro.
void ChangeDefinition(PostDefinition &definition, std::string_view setting);

std::vector<std::string> Split(std::string_view text, std::string_view separator);

struct Posted {
  std::string nc, listing;
  int errors = 0, warnings = 0;
  std::vector<std::string> notes = {};
};
Posted Post(PostDefinition &definition, const std::string &cl, const PostOptions &options = {});
