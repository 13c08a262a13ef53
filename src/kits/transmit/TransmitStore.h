// What decoded transmit data consist of. The values of all nodes lie in two arrays, so that 50 MB of data take little
// more than that.
#pragma once

#include <map>
#include <vector>

#include "kits/transmit/TransmitLayout.h"

struct TransmitStore {
  std::vector<TransmitNode> nodes;        // by index
  std::vector<std::int32_t> links;        // while reading the index, then the place in `nodes` + 1; 0 for none
  std::vector<double> numbers;            // also characters and truths
  std::map<int, TransmitLayout> layouts;  // by type
  int rootIndex = 0;

  const TransmitNode *Find(std::int32_t index) const;

  // After the last node. False when two nodes have one index, or a link leads nowhere or to a node of the wrong type,
  // or when a chain of nodes runs into itself.
  bool Connect();

 private:
  bool IsLeftBehind(const TransmitNode &node, XField field) const;
  bool ConnectLinksOf(const TransmitNode &node);
  bool ChainsAreSound(XField field, bool mayBeRings) const;
};
