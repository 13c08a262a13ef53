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
