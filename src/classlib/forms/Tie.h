// Tie: a member of a page and the field of a parameter block that it carries. One list of them serves both directions.
//
//   return {{topZ, &MopCutParams::givenZ}, {levelCount, &MopCutParams::stepdownCount}};
#pragma once

#include <cstdint>
#include <functional>
#include <type_traits>
#include <vector>

// A field, named by its member or by the accessor that hands it out.
template <class Block, class Value>
class FieldOf {
 public:
  FieldOf(Value Block::*field) : reach([field](Block &block) -> Value & { return block.*field; }) {}
  FieldOf(Value &(Block::*accessor)()) : reach([accessor](Block &block) -> Value & { return (block.*accessor)(); }) {}

  Value &In(Block &block) const { return reach(block); }
  Value In(const Block &block) const { return reach(const_cast<Block &>(block)); }  // to reach a field changes nothing

 private:
  std::function<Value &(Block &)> reach;
};

template <class Block>
struct Tie {
  template <class Value>
  using Field = FieldOf<Block, std::type_identity_t<Value>>;

  template <class Value>
  Tie(Value &member, Field<Value> field) : Tie(member, field, field) {}

  // For a value that the block holds twice: it is read from `field` and written to both.
  template <class Value>
  Tie(Value &member, Field<Value> field, Field<Value> twin)
      : load([&member, field](const Block &block) { member = field.In(block); }),
        save([&member, field, twin](Block &block) { field.In(block) = twin.In(block) = member; }) {}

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
Tie<Block> UnlessNotSet(double &member, FieldOf<Block, double> field, double notSet, double standIn) {
  return {[=, &member](const Block &block) { member = field.In(block) == notSet ? standIn : field.In(block); },
          [&member, field](Block &block) { field.In(block) = member; }};
}

// The same for a field that stays `notSet` until the member is another than `standIn`.
template <class Block>
Tie<Block> OnceChanged(double &member, FieldOf<Block, double> field, double notSet, double standIn) {
  Tie<Block> tie = UnlessNotSet<Block>(member, field, notSet, standIn);
  tie.save = [=, &member, store = tie.save](Block &block) {
    if (field.In(block) != notSet || member != standIn) store(block);
  };
  return tie;
}
