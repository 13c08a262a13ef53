// Watches the tokens of a VRML file for a transform that would move, turn or scale something. It applies none.
#pragma once

#include <span>
#include <string_view>
#include <vector>

class VRMLTransformWatch {
 public:
  // To be called for every token, in order.
  void Note(std::string_view token);

  bool MetOtherThanIdentity() const { return met; }

 private:
  void NoteInTransform(std::string_view token);

  std::vector<bool> nodesAreTransforms;  // of those that are open
  bool namedTransform = false;           // the last token did
  std::span<const double> identity;      // the numbers that are yet to come, if the field at hand changes nothing
  bool met = false;
};
