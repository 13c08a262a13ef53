// The sections and keys of a post definition file, in the order in which they are written. Each key is declared once,
// with its member, default and form; defaults, reader and writer all follow from this table.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <variant>

#include "ppg/ppg.h"

struct PostIntKey {
  int PostDefinition::*member;
  std::optional<int> initial;
};

struct PostRealKey {
  double PostDefinition::*member;
  std::optional<double> initial;
  int decimals = 6;
};

// The most characters that a text may have.
enum class PostWidth { Character = 1, Extension = 3, Code = 255, Format = 1023 };

struct PostTextKey {
  std::string PostDefinition::*member;
  std::optional<std::string_view> initial;
  PostWidth width = PostWidth::Code;  // only a Format keeps its leading blanks
};

// The lines between SECTION_NameStart and SECTION_NameEnd.
struct PostBlockKey {
  PostLines PostDefinition::*member;
};

struct PostKey {
  std::string_view name;
  std::variant<PostIntKey, PostRealKey, PostTextKey, PostBlockKey> kind;
  bool (*isWritten)(const PostDefinition &definition) = nullptr;  // null: always
};

// Which line closes a block.
enum class PostBlockEnd { IsMarker, BeginsWithMarker };

struct PostSection {
  std::string_view name, title;
  std::span<const PostKey> keys;
  PostBlockEnd blockEnd = PostBlockEnd::BeginsWithMarker;
};

std::span<const PostSection> ppg_Sections();

// Null when there is none. TOOLAXIS is the former name of GENERALMOTION.
const PostSection *ppg_FindSection(std::string_view name);
const PostKey *ppg_FindKey(const PostSection &section, std::string_view name);
