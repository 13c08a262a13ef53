#include "ppg/engine/PostHoleMacro.h"

#include <algorithm>

#include "ppg/MStr.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostCycle.h"

namespace {

using enum PostSlot;

bool Names(const PostMacroLine &line, PostSlot slot, PostSlot other) {
  return std::ranges::any_of(line.words, [&](const auto &word) { return post_IsOneOf(word.slot, slot, other); });
}

bool IsLetter(char c) { return MStr_Upper(c) >= 'A' && MStr_Upper(c) <= 'Z'; }

// Samples: lines as the machine reads them, with 0 for each number.

std::string SampleOf(const PostRun &run, PostSlot slot) {
  switch (slot) {
    case GCode:
    case CyclCode: return run.Text(CyclCode);
    case Rapid:
    case Linear: return run.Text(slot);
    case NextX: return "X0";
    case NextY: return "Y0";
    case NextZ: return "Z0";
    case NextR: return "R0";
    case Delimiter: return " ";
    default: return "0";
  }
}

// Whether a sample says where to go or how deep. R2=3 only sets a variable.
bool NamesAxis(std::string_view sample) {
  for (std::size_t at = 0; (at = sample.find_first_of("XYZR", at)) != sample.npos; ++at) {
    const std::size_t end = std::min(sample.find_first_not_of("0123456789", at + 1), sample.size());
    const char next = end < sample.size() ? sample[end] : ' ';
    const bool isInWord = IsLetter(next) || (at > 0 && IsLetter(sample[at - 1]));
    if (!isInWord && (next != '=' || end == at + 1)) return true;
  }
  return false;
}

// Whether a word of several letters only says how to follow the path, as SOFT, ADIS=0.1 and FMAX do.
bool IsSetting(std::string_view word) {
  constexpr std::string_view kWords[] = {"SOFT", "BRISK", "DRIVE", "CFC", "CFTCP", "CFIN"};
  return word[0] == 'F' || word.find('=') < word.find('[') || std::ranges::count(kWords, word) > 0;
}

// Whether a sample has a code that holds for its own line only, as G79 and CYCL CALL POS do. G5, G8 and G9 do too, but
// are settings.
bool ActsOnce(std::string_view sample) {
  constexpr std::pair<int, int> kCodes[] = {{4, 4}, {6, 7}, {10, 14}, {27, 39}, {45, 48}, {52, 53}, {65, 65}, {77, 79}};
  if (std::ranges::any_of(kCodes, [&](auto codes) { return MStr_HasCode(sample, 'G', codes.first, codes.second); }))
    return true;
  for (std::string_view word; !(word = MStr_TakeWord(sample)).empty();) {
    if (IsLetter(word[0]) && (word.size() == 1 || IsLetter(word[1])) && !IsSetting(word)) return true;
  }
  return false;
}

class HoleMacro {
 public:
  explicit HoleMacro(PostRun &postRun) : run(postRun) {}

  bool CodeLasts() const {
    return IsLasting() && !CallsAtPlace() && !CallsBesidePlace() && !CallsSubprogram() &&
           std::ranges::none_of(lines, [](const std::string &line) {
             return MStr_HasCode(line, 'G', 0, 3) || MStr_HasCode(line, 'G', 80, 80);
           });
  }

  bool PlaceMakesHole() const {
    if (!HasPlace() || MStr_HasCode(*place, 'M', 98, 99)) return false;
    if (CodeAwaitsPlace()) return true;
    const auto endsCall = [&](const std::string &line) { return MStr_IsBlank(line) || EndsCall(line); };
    if (place == lines.begin() || !std::all_of(place + 1, lines.end(), endsCall)) return false;
    return CallsAtPlace() || (OnlyGoesToPlace() && (!DrillsByGCode() || IsPreparedBefore()));
  }

  // A G code such as G81 drills at each place until a motion code comes. What else stands behind the place is for one
  // hole: moves, a call of the cycle (M99) or of a subprogram, the place once more.
  bool DrillsAtEachPlace() const {
    const std::string whole = HasPlace() ? *place + ' ' + code : "";
    if (!HasPlace() || MStr_HasCode(whole, 'M', 98, 99) || MStr_HasCode(whole, 'G', 65, 65)) return false;
    if (CallsBesidePlace() || CallsSubprogram()) return false;
    const std::string kept = post_KeepCyclePositionMacros(Parsed(*place));
    const bool isOpen = std::ranges::count(kept, '(') != std::ranges::count(kept, ')');  // X=AC([NEXT_NONMDL_X])
    if (isOpen || (CallsAtPlace() && ActsOnce(BesidePlace(*place)))) return false;

    const bool byGCode = DrillsByGCode();
    if (byGCode && MStr_HasCode(kept + ' ' + code, 'G', 0, 3)) return false;
    return std::all_of(place + 1, lines.end(), [&](const std::string &line) {
      const bool goesThereAgain = Names(Parsed(line), NextNonmdlX, NextNonmdlY);
      return MStr_IsBlank(line) || (byGCode && HasOwnCode(line) && !goesThereAgain);
    });
  }

 private:
  const PostMacroLine &Parsed(const std::string &line) const { return run.macros.Line(line); }
  bool HasPlace() const { return place != lines.end(); }

  const std::string *FindPlace() const {
    return std::ranges::find_if(lines, [&](const std::string &text) {
      const PostMacroLine &line = Parsed(text);
      return Names(line, NextX, NextNonmdlX) && Names(line, NextY, NextNonmdlY);
    });
  }

  bool HasOwnCode(const std::string &line) const {
    return Names(Parsed(line), GCode, CyclCode) || MStr_Holds(line, code);
  }
  bool DrillsByGCode() const {
    return MStr_HasCode(code, 'G') &&
           std::ranges::any_of(lines, [&](const std::string &line) { return HasOwnCode(line); });
  }
  // M99 or CYCLE81 call the cycle only once.
  bool IsLasting() const { return MStr_HasCode(code, 'G', 4) && !MStr_HasCode(code, 'G', 65, 65); }

  template <class Predicate>
  std::string Sample(const std::string &line, Predicate &&counts) const {
    std::string sample;
    for (const PostMacroWord &word : Parsed(line).words) {
      if (!counts(word.slot)) continue;
      const std::string value = SampleOf(run, word.slot);
      const bool isOneWord = !word.text.empty() && IsLetter(word.text.back()) && !value.empty() && !IsLetter(value[0]);
      sample.append(word.text).append(isOneWord ? "" : " ").append(value).append(" ");
    }
    sample += Parsed(line).tail;
    return post_WithoutComments(std::move(sample), run.definition);
  }
  std::string Whole(const std::string &line) const {
    return Sample(line, [](PostSlot) { return true; });
  }
  std::string BesidePlace(const std::string &line) const {
    return Sample(line, [](PostSlot slot) { return !post_IsOneOf(slot, NextX, NextY, NextNonmdlX, NextNonmdlY); });
  }

  // Whether the place's own line calls a cycle that another line has defined.
  bool CallsAtPlace() const {
    if (!HasPlace() || (HasOwnCode(*place) && !ActsOnce(code))) return false;
    const auto isOther = [&](const std::string &line) { return !MStr_IsBlank(line) && &line != place; };
    return std::ranges::any_of(lines, isOther) && ActsOnce(Whole(*place));
  }

  // G79 in a line of its own.
  bool CallsBesidePlace() const {
    return std::ranges::any_of(
        lines, [&](const std::string &line) { return &line != place && MStr_HasCode(line, 'G', 77, 79); });
  }

  // L81 beside the place. Behind the cycle's own code an L counts its holes.
  bool CallsSubprogram() const {
    return HasPlace() && !HasOwnCode(*place) && MStr_HasCode(BesidePlace(*place), 'L', 1);
  }

  // MCALL alone, or G67.
  bool EndsCall(const std::string &line) const {
    const std::string sample =
        Sample(line, [](PostSlot slot) { return !post_IsOneOf(slot, SeqPrechar, Seqnum, Delimiter, Eob); });
    std::string_view rest = sample;
    return MStr_HasCode(sample, 'G', 67, 67) || (MStr_TakeWord(rest) == "MCALL" && MStr_IsBlank(rest));
  }

  // Whether the cycle's code, up to the place, names no other axis: on ISO controls that makes no hole yet.
  bool CodeAwaitsPlace() const {
    const auto hasOwnCode = [&](const std::string &line) { return HasOwnCode(line); };
    const auto start = std::find_if(lines.begin(), place + 1, hasOwnCode);
    const auto namesOtherAxis = [&](const std::string &line) { return NamesAxis(BesidePlace(line)); };
    return IsLasting() && start <= place && std::none_of(start, lines.end(), namesOtherAxis);
  }

  bool OnlyGoesToPlace() const {
    return std::ranges::all_of(Parsed(*place).words, [](const PostMacroWord &word) {
      return post_IsOneOf(word.slot, NextX, NextY, GCode, Rapid, Linear, CirPlane, Delimiter, SeqPrechar, Seqnum, Eob);
    });
  }

  // G66 makes no hole yet, nor does a cycle that is repeated 0 times.
  bool IsPreparedBefore() const {
    return std::any_of(lines.begin(), place, [&](const std::string &line) {
      return MStr_HasCode(line + ' ' + code, 'G', 66, 66) || MStr_HasCode(line, 'K', 0, 0) ||
             MStr_HasCode(line, 'L', 0, 0);
    });
  }

  PostRun &run;
  const PostLines &lines = post_CycleLines(run);
  const std::string &code = run.Text(CyclCode);
  const std::string *place = FindPlace();
};

}  // namespace

bool post_CodeLasts(PostRun &run) { return HoleMacro(run).CodeLasts(); }
bool post_PlaceMakesHole(PostRun &run) { return HoleMacro(run).PlaceMakesHole(); }
bool post_DrillsAtEachPlace(PostRun &run) { return HoleMacro(run).DrillsAtEachPlace(); }

std::string post_KeepCyclePositionMacros(const PostMacroLine &line) {
  return post_ReduceLine(line, [](PostSlot slot) {
    if (post_IsOneOf(slot, NextX, NextY, NextNonmdlX, NextNonmdlY)) return PostKeep::Both;
    return post_IsOneOf(slot, SeqPrechar, Seqnum) ? PostKeep::Name : PostKeep::Nothing;
  });
}
