/*
 * Builds tools from short texts such as "bull:10:2" and changes tools that are already built. The
 * word before the first colon picks the kind, the numbers after it fill a spec, and the toolpath
 * library makes the record from that; a text that fails at any of these steps gives null. An entry
 * is tried as a milling tool first and as a hole tool after that. The functions that change a tool
 * read its spec back, alter a few fields and rebuild the record in place.
 */
#include "cfiles/toolpath/tools.h"

#include <vector>

#include "cfiles/base/text/text.h"

namespace {

constexpr double kDrillPoint = 118;

// ":1:2.5" as its numbers; none when anything else stands there.
std::vector<double> Numbers(std::string_view text) {
  std::vector<double> numbers;
  while (text.starts_with(':')) {
    text.remove_prefix(1);
    const std::optional<double> number = text_TakeDouble(text);
    if (!number || *number < 0) return {};
    numbers.push_back(*number);
  }
  // Text left over spoils the whole: ":10mm" gives no numbers, not 10.
  return text.empty() ? numbers : std::vector<double>();
}

// The count of numbers is part of the match, so "bull:10" is no tool instead of one with a guessed
// corner.
std::optional<MillToolSpec> Dimensions(std::string_view word, const std::vector<double> &n) {
  if (word == "flat" && n.size() == 1) return {{.diameter = n[0]}};
  if (word == "ball" && n.size() == 1) return {{.diameter = n[0], .cornerRadius = n[0] / 2}};
  if (word == "bull" && n.size() == 2) return {{.diameter = n[0], .cornerRadius = n[1]}};
  if (word == "taper" && n.size() == 2) return {{.diameter = n[0], .taperAngle = n[1]}};
  // The angle comes before the corner radius in the text: taper:6:10:1 has an angle of 10 and a
  // corner of 1.
  if (word == "taper" && n.size() == 3) return {{.diameter = n[0], .cornerRadius = n[2], .taperAngle = n[1]}};
  if (word == "lollipop" && n.size() == 2 && n[1] > 0) {
    return {{.diameter = n[0], .cornerRadius = n[0] / 2, .shape = MillToolShape::Lollipop, .shankDiameter = n[1]}};
  }
  if (word == "dovetail" && n.size() == 2) {
    return {{.diameter = n[0], .taperAngle = n[1], .shape = MillToolShape::Dovetail}};
  }
  if (word == "face" && n.size() == 1) {
    // face:50 gets a shank of 25.
    return {{.diameter = n[0], .shape = MillToolShape::Face, .shankDiameter = n[0] / 2}};
  }
  if (word == "thread" && n.size() == 2) {
    return {{.diameter = n[0], .shape = MillToolShape::Thread, .shankDiameter = n[0], .threadPitch = n[1]}};
  }
  return std::nullopt;
}

std::optional<DrillToolSpec> HoleToolDimensions(std::string_view word, const std::vector<double> &n) {
  if (word == "drill" && n.size() == 1) return {{.diameter = n[0], .tipAngle = kDrillPoint}};
  if (word == "drill" && n.size() == 2) return {{.diameter = n[0], .tipAngle = n[1]}};
  if (word == "center" && n.size() == 2) {
    // The pilot is a third as wide as the tool: center:9:3 gets one 3 wide and 3 long.
    return {{.diameter = n[0], .tipAngle = kDrillPoint, .tipDiameter = n[0] / 3, .taperAngle = 30, .tipLength = n[1]}};
  }
  // The pitch field holds a constant here, not a size from the text. Without it the spec would be
  // nothing but a diameter.
  if (word == "reamer" && n.size() == 1) return {{.diameter = n[0], .threadPitch = kReamerPitch}};
  if (word == "tap" && n.size() == 2 && n[1] > 0) return {{.diameter = n[0], .threadPitch = n[1]}};
  if (word == "bore" && n.size() == 1) return {{.diameter = n[0], .shankDiameter = n[0] / 2}};
  if (word == "backbore" && n.size() == 1) {
    // Only the constant in the pitch field sets this spec apart from that of a bore of the same
    // diameter.
    return {{.diameter = n[0], .threadPitch = kReverseBorePitch, .shankDiameter = n[0] / 2}};
  }
  return std::nullopt;
}

}  // namespace

Owned<MillToolRecord> ParseTool(std::string_view text, double fluteLength) {
  // Without a colon the whole text is the word and no numbers follow, which ends in null.
  const std::string_view word = text.substr(0, text.find(':'));
  std::optional<MillToolSpec> spec = Dimensions(word, Numbers(text.substr(word.size())));
  // A diameter of zero is allowed with an angle, so taper:0:10 may come to a point while flat:0 is
  // refused.
  if (!spec || (spec->diameter == 0 && spec->taperAngle == 0)) return nullptr;
  spec->name = text;
  spec->fluteLength = fluteLength;
  spec->totalLength = 2 * fluteLength;
  Owned<MillToolRecord> tool;
  return MTOOL_Create(*spec, tool) == Status::Ok ? std::move(tool) : nullptr;
}

Owned<ToolEntry> ParseToolEntry(std::string_view text, double fluteLength) {
  // The two lists share no words, so a milling word with bad numbers finds nothing among the hole
  // tools either and ends in null.
  if (Owned<MillToolRecord> mill = ParseTool(text, fluteLength)) return Tool_Create(std::move(mill));
  const std::string_view word = text.substr(0, text.find(':'));
  std::optional<DrillToolSpec> spec = HoleToolDimensions(word, Numbers(text.substr(word.size())));
  if (!spec || spec->diameter == 0) return nullptr;
  spec->name = text;
  spec->fluteLength = fluteLength;
  spec->totalLength = 2 * fluteLength;
  Owned<DrillToolRecord> tool;
  return DTool_Create(*spec, tool) == Status::Ok ? Tool_Create(std::move(tool)) : nullptr;
}

// Lengths follow the diameter: a drill of 5 has flutes of 40 and is 60 long in all.
Owned<DrillToolRecord> MakeDrill(double diameter) {
  const DrillToolSpec spec{.name = "Drill",
                           .diameter = diameter,
                           .fluteLength = 8 * diameter,
                           .totalLength = 12 * diameter,
                           .tipAngle = kDrillPoint};
  Owned<DrillToolRecord> tool;
  return DTool_Create(spec, tool) == Status::Ok ? std::move(tool) : nullptr;
}

Status GiveShank(double diameter, double length, MillToolRecord &tool) {
  MillToolSpec spec = MTOOL_SpecOf(tool);
  spec.shankDiameter = diameter;
  // The old total length is replaced, not extended: flutes of 50 and a length of 30 make 80.
  spec.totalLength = spec.fluteLength + length;
  return MTOOL_Rebuild(spec, tool);
}

Status GiveInserts(double width, MillToolRecord &tool) {
  MillToolSpec spec = MTOOL_SpecOf(tool);
  spec.inserts = true;
  spec.insertWidth = width;
  return MTOOL_Rebuild(spec, tool);
}

// The entry must hold a mill or a drill: without a mill, the drill is used unchecked.
Status MountInHolder(HolderSize holder, double reach, ToolEntry &tool) {
  constexpr double kMostFluteShare = 0.999;
  const auto shortened = [&](auto spec) {
    spec.totalLength = reach;
    // Keeps the flutes shorter than the tool: with a reach of 30, flutes of 50 become 29.97, while
    // flutes of 20 stay as they are.
    spec.fluteLength = std::min(spec.fluteLength, kMostFluteShare * reach);
    return spec;
  };
  QX_TRY(tool.mill ? MTOOL_Rebuild(shortened(MTOOL_SpecOf(*tool.mill)), *tool.mill)
                   : DTool_Rebuild(shortened(DTool_SpecOf(*tool.drill)), *tool.drill));
  tool.holder = holder;
  // Comes after the tool has its new length and the entry its new holder size.
  Tool_RebuildHolder(tool);
  return Status::Ok;
}
