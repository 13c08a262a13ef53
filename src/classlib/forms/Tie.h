// Tie: a member of a page and the field of a parameter block that it carries. One list of them serves both directions.
//
//   return {{topZ, &MopCutParams::givenZ}, {levelCount, &MopCutParams::stepdownCount}};
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

template <class Block>
struct Tie {
  template <class Value>
  Tie(Value &member, Value Block::*field) : Tie(member, field, field) {}

  // For a value that the block holds twice: it is read from `field` and written to both.
  template <class Value>
  Tie(Value &member, Value Block::*field, Value Block::*twin)
      : load([&member, field](const Block &block) { member = block.*field; }),
        save([&member, field, twin](Block &block) { block.*field = block.*twin = member; }) {}

  // For a page's own rule.
  Tie(std::function<void(const Block &)> loadRule, std::function<void(Block &)> saveRule)
      : load(std::move(loadRule)), save(std::move(saveRule)) {}

  std::function<void(const Block &)> load;
  std::function<void(Block &)> save;
};

template <class Block>
using Ties = std::vector<Tie<Block>>;

// The member is 1 when the block's switch is off. A switch that already says the same keeps its code.
template <class Block>
Tie<Block> Opposite(std::int32_t &member, std::int32_t Block::*field) {
  return {[&member, field](const Block &block) { member = block.*field == 0; },
          [&member, field](Block &block) {
            if ((block.*field == 0) != (member != 0)) block.*field = member == 0;
          }};
}

// The member is 1 for every code but 0, and is stored as that.
template <class Block>
Tie<Block> Switch(std::int32_t &member, std::int32_t Block::*field) {
  return {[&member, field](const Block &block) { member = block.*field != 0; },
          [&member, field](Block &block) { block.*field = member; }};
}

// For a field whose codes mean something else to this page.
template <class Block, class Code, class StoredCode>
Tie<Block> Recoded(Code &member, StoredCode Block::*field) {
  return {[&member, field](const Block &block) { member = static_cast<Code>(block.*field); },
          [&member, field](Block &block) { block.*field = static_cast<StoredCode>(member); }};
}

// For a field that may hold `notSet`: the member then starts from `standIn`, and that is stored.
template <class Block>
Tie<Block> UnlessNotSet(double &member, double Block::*field, double notSet, double standIn) {
  return {[=, &member](const Block &block) { member = block.*field == notSet ? standIn : block.*field; },
          [&member, field](Block &block) { block.*field = member; }};
}
