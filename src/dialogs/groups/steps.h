// "Stepover Control" and "Stepdown Control": several ways to give one step, of which the user chooses one.
#pragma once

#include <optional>

#include "dialogs/groups/Section.h"

// The option and the field of one way. Without an option the page doesn't offer it.
struct Way {
  int option = kNoId, field = kNoId;
  Arrows spin;
};

template <class Mode>
class StepSection : public Section {
 public:
  using Section::Section;

  Mode mode{};

 protected:
  ~StepSection() = default;

  // Adds the row of a way that is offered.
  template <class Value>
  void Offer(Group &group, const Way &way, const QString &label, Mode code, Value &value) {
    if (way.option == kNoId) return;
    offers.push_back({code, Subject(value)});
    group.rows.push_back({Option(way.option, label, mode, code).AlsoWhile([this, code] { return Shown() == code; }),
                          Number(way.field, value).Spin(way.spin).AboveZero()});
  }

  // What a code without an option is shown as.
  std::function<std::optional<Mode>(Mode)> standIn;
  Greying greying = Greying::Field;

 private:
  struct Offered {
    Mode code;
    Subject value;
  };

  std::optional<Mode> Shown() const {
    for (const Offered &offer : offers) {
      if (offer.code == mode) return mode;
    }
    return standIn(mode);
  }

  void UpdateControls() override {
    Enable(mode, true);
    for (const Offered &offer : offers) Enable(offer.value, !Shown() || Shown() == offer.code, greying);
  }

  std::vector<Offered> offers;
};

class Stepover : public StepSection<StepoverMode> {
 public:
  struct Ids {
    QString title = tr("Stepover Control (S)");
    Way percent{1065, 1064, {1454, 1}}, distance{1066, 1063, {1435, 0.1}}, scallop{1453, 1455, {1436, 0.1}}, count;
    QString percentLabel = tr("% Tool Diameter"), countLabel = tr("Number of Cuts");
    std::optional<StepoverMode> otherwise = StepoverMode::Percent;  // what any other code is shown as
    Greying greying = Greying::Field;
    std::vector<Cell> pictures{Picture(1084, 206)};
  };
  // The ways of the pages that have no spins.
  static inline const Way kPlainPercent{1065, 1064}, kPlainDistance{1066, 1063}, kPlainCount{1067, 1057};

  using StepSection::StepSection;

  double stepoverPercent = 0, stepoverDistance = 0, scallopHeight = 0;
  std::int32_t cutCount = 0;
  bool ofFinishing = false;  // the second step of an operation that has two; set before loading

  Group Describe(const Ids &ids);

 private:
  Ties<Cut> CutTies() override;
};

class Stepdown : public StepSection<StepdownMode> {
 public:
  struct Ids {
    Way percent, distance, count;
    bool reservedIsCount = false;  // the code after the last one too is shown as a count, as all higher ones are
    Greying greying = Greying::Field;
    std::vector<Cell> pictures{Picture(1137, 218)};
  };

  using StepSection::StepSection;

  double stepdownPercent = 0, stepdownDistance = 0;
  std::int32_t levelCount = 0;

  Group Describe(const Ids &ids);

 private:
  Ties<Cut> CutTies() override;
};

// A percentage that steps by 1 and stays between 1 and 100.
inline Arrows PercentSpin(int id) { return {id, 1, EachWay(FloorAt(1), UpTo(100, NoBound()))}; }
