// TransmitWriter: transmit data of our own for the tests, written as text or in any binary form.
//
//   TransmitWriter data;
//   const int plane = data.Add(XType::Plane, {{XField::P, origin}, {XField::A, kAxisZ}, {XField::X, kAxisX}});
//   data.Set(face, XField::Surface, plane);
//   const std::string bytes = data.Write({.form = TransmitForm::Text, .firstIndex = 40'000});
//
// Nodes go by their number here, from 1 on, which links take as their value. Senses and letters are characters, and a
// NaN is written as "not set". Senses are '+' unless set; other fields are 0 or none.
#pragma once

#include <initializer_list>
#include <map>
#include <string>
#include <vector>

#include "kits/transmit/Transmit.h"
#include "support/random.h"

class TransmitValue {
 public:
  TransmitValue(double number) : numbers{number} {}
  TransmitValue(const Vec3 &v) : numbers{v.x, v.y, v.z} {}
  TransmitValue(std::vector<double> several) : numbers(std::move(several)) {}
  TransmitValue(const std::vector<int> &links) : numbers(links.begin(), links.end()) {}
  TransmitValue(const std::vector<Vec3> &points) {
    for (const Vec3 &point : points) numbers.insert(numbers.end(), {point.x, point.y, point.z});
  }

  std::vector<double> numbers;
};

enum class TransmitForm { Text, BigEndian, MarkedBigEndian, MarkedLittleEndian, LittleEndian };

struct TransmitStyle {
  TransmitForm form = TransmitForm::Text;
  int firstIndex = 1;
  int root = 1;
  bool withHeader = false;
  bool withLayouts = true;
  int userWords = 0;
  // Changes the layouts at random: fields that nobody needs come, go and take any value.
  Random *edits = nullptr;
};

class TransmitWriter {
 public:
  using Values = std::map<XField, TransmitValue>;

  int Add(XType type, const Values &values = {});
  // A variable field that nobody needs takes the values of XField::None.
  void Set(int node, XField field, const TransmitValue &value);
  int Count() const { return static_cast<int>(nodes.size()); }
  // What was set, or nothing.
  const std::vector<double> &Get(int node, XField field) const;

  std::string Write(const TransmitStyle &style = {}) const;

 private:
  friend class TransmitPrinter;
  struct Node {
    XType type{};
    Values values;
  };
  std::vector<Node> nodes;
};
