// A hollow tube of known volume and area with windows in columns and rows, cut through its wall towards the axis. Those
// of a column have sides in line: they are equally wide, or one begins or ends where another one does.
//
//   WindowTube tube(random);
//   kernel.files["part"] = data.Write({.root = tube.AddTo(data)});
#pragma once

#include <string>
#include <vector>

#include "kits/transmit/TransmitBodies.h"

class WindowTube {
 public:
  explicit WindowTube(Random &random);
  int AddTo(TransmitWriter &data) const;

  double Volume() const;
  double Area() const;
  const std::string &Story() const { return story; }

 private:
  // Angles, and heights.
  struct Window {
    double left, right, low, high;
    double Width() const { return right - left; }
    double Height() const { return high - low; }
  };
  struct Faces {
    std::vector<TransmitBody::Loop> outside, inside;
  };

  void AddWindow(const Window &window, TransmitWriter &data, TransmitBody &body, Faces &faces) const;

  double outer, inner, height;
  std::vector<Window> windows;
  std::string story;
};
