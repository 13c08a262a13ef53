/*
 * Collects nodes in memory and prints them on Write as one string in the chosen form. Until then
 * links keep the writer's own numbers, so they may name nodes that are added later; the printer
 * turns them into indices of the file. TransmitPrinter decides what comes when, and Sink how a
 * single value looks as text or bytes. A type's layout is printed inside the first node of that
 * type and then kept to shape the later ones, so the order of the calls matters.
 */
#include "kits/transmit/TransmitWriter.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

#include "kits/transmit/TransmitLayout.h"

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN(), kNotSet = -3.14158e13;
constexpr std::size_t kLineLength = 80;
constexpr char kHeader[] = "**A FIRST LINE**\n**PART1;\nFORMAT=any;\n**PART3;\n**END_OF_HEADER*******\n";

bool IsReal(char code) { return std::string_view("fvhib").find(code) != std::string_view::npos; }

// The values in the codes of one form.
class Sink {
 public:
  explicit Sink(TransmitForm itsForm) : form(itsForm) {}

  bool IsText() const { return form == TransmitForm::Text; }
  void Raw(std::string_view characters) { bytes += characters; }

  // In text, characters and flags have no space behind them, unlike whole numbers, so they must
  // not reach PutWhole: it would print 'C' as "67 ".
  void Put(char code, double value) {
    if (IsReal(code)) return PutReal(value);
    if (code == 'c' && IsText()) return PutTextCharacter(static_cast<char>(value));
    if (code == 'l' && IsText()) return Raw(value != 0 ? "T" : "F");
    PutWhole(code, static_cast<std::int32_t>(value));
  }
  void PutWhole(char code, std::int32_t value) {
    if (IsText()) return Raw(std::to_string(value) + ' ');
    switch (code) {
      case 'u':
      case 'c':
      case 'l': return Binary(static_cast<std::int8_t>(value));
      case 'n':
      case 'w': return Binary(static_cast<std::int16_t>(value));
      case 'p': return PutBinaryIndex(value);
      default: return Binary(value);
    }
  }
  void PutName(char lengthCode, std::string_view name) {
    PutWhole(lengthCode, static_cast<std::int32_t>(name.size()));
    Raw(name);
  }

  // For edits that are pasted into another sink, where line ends put in here would land in the
  // middle of a line.
  const std::string &Unbroken() const { return bytes; }
  // Lines end wherever they are full.
  std::string Bytes() const {
    if (!IsText()) return bytes;
    std::string lines;
    for (std::size_t i = 0; i < bytes.size(); i += kLineLength) lines += bytes.substr(i, kLineLength) + "\r\n";
    return lines;
  }

 private:
  template <class Number>
  void Binary(Number number) {
    char raw[sizeof number];
    std::memcpy(raw, &number, sizeof number);
    const bool little = form == TransmitForm::MarkedLittleEndian || form == TransmitForm::LittleEndian;
    if (little != (std::endian::native == std::endian::little)) std::reverse(std::begin(raw), std::end(raw));
    Raw({raw, sizeof raw});
  }
  void PutBinaryIndex(std::int32_t index) {
    // An index below 32767 takes one word, raised by 1, so a negative first word is free to
    // announce a second. 40000 is 1 * 32767 + 7233 and goes out as -7234 and 1. Without the 1, a
    // remainder of 0 would have no sign: 32767 gives -1 and 1.
    constexpr int kBase = 32767;
    if (index < kBase) return Binary(static_cast<std::int16_t>(index + 1));
    Binary(static_cast<std::int16_t>(-(index % kBase) - 1));
    Binary(static_cast<std::int16_t>(index / kBase));
  }
  void PutReal(double value) {
    if (!IsText()) return Binary(std::isnan(value) ? kNotSet : value);
    if (std::isnan(value)) return Raw("?");
    char word[32];
    // Without a precision this gives the shortest digits that read back as the same double, so
    // text can be compared for equality too.
    const auto end = std::to_chars(std::begin(word), std::end(word), value).ptr;
    std::string text(word, end);
    if (text.starts_with("0.")) text.erase(0, 1);
    Raw(text + ' ');
  }
  void PutTextCharacter(char c) {
    switch (c) {
      case '\\': return Raw("\\\\");
      case '\0': return Raw("\\0");
      case '\n': return Raw("\\n");
      case '\r': return Raw("\\r");
      default: return Raw({&c, 1});
    }
  }

  TransmitForm form;
  std::string bytes;
};

}  // namespace

class TransmitPrinter {
 public:
  TransmitPrinter(const TransmitWriter &itsData, const TransmitStyle &itsStyle)
      : data(itsData), style(itsStyle), sink(itsStyle.form) {}

  std::string Print() {
    PrintHead();
    // The root goes first because nothing else in the data tells which node it is.
    PrintNode(style.root);
    for (int node = 1; node <= data.Count(); ++node) {
      if (node != style.root) PrintNode(node);
    }
    sink.PutWhole('n', 1);
    sink.PutWhole('p', 0);
    // The header has line ends of its own and stays outside the sink, which would break it every
    // 80 characters in text.
    return (style.withHeader ? kHeader : "") + sink.Bytes();
  }

 private:
  void PrintHead();
  void PrintNode(int number);
  void PrintField(const TransmitField &field, const std::vector<double> &values, int count);
  const std::vector<TransmitField> &LayoutOf(XType type);
  std::vector<TransmitField> PrintEdits(const std::vector<TransmitField> &base);
  void PrintAdded(std::vector<TransmitField> &fields);
  // With a firstIndex of 40'000, node 3 becomes 40'002. A link to nothing stays 0.
  std::int32_t IndexOf(double number) const {
    return number == 0 ? 0 : static_cast<int>(number) + style.firstIndex - 1;
  }

  const TransmitWriter &data;
  const TransmitStyle &style;
  Sink sink;
  std::map<XType, std::vector<TransmitField>> layouts;
};

void TransmitPrinter::PrintHead() {
  using namespace std::string_view_literals;
  switch (style.form) {
    case TransmitForm::Text: sink.Raw("T"); break;
    // The suffix keeps the zeros; as a plain literal the text would end at the first of them.
    case TransmitForm::BigEndian: sink.Raw("PS\0\0"sv); break;
    case TransmitForm::MarkedBigEndian: sink.Raw("PS\0\1\0\0\0"sv); break;
    case TransmitForm::MarkedLittleEndian: sink.Raw("PS\0\1\1\0\0"sv); break;
    case TransmitForm::LittleEndian: sink.Raw("B"); break;
  }
  sink.PutName(style.form == TransmitForm::LittleEndian ? 'd' : 'n', ": TRANSMIT FILE of a test");
  sink.PutName('d', style.withLayouts ? "SCH_3000100_30000_13006" : "SCH_1300060_13006");
  if (style.withLayouts) sink.PutWhole('n', 0);
  sink.PutWhole('d', style.userWords);
}

void TransmitPrinter::PrintNode(int number) {
  const TransmitWriter::Node &node = data.nodes[number - 1];
  sink.PutWhole('n', static_cast<int>(node.type));
  // Must come right after the type: the first call for a type prints its layout here, before
  // length and index. The reference stays good because a map doesn't move its elements.
  const std::vector<TransmitField> &fields = LayoutOf(node.type);
  const auto valuesOf = [&](XField use) { return data.Get(number, use); };
  int length = 0;
  // Just the last field may be variable, since a node tells one length. Six numbers in a field of
  // three numbers each make a length of 2.
  if (fields.back().count == TransmitField::kVariable) {
    length = static_cast<int>(valuesOf(fields.back().use).size()) / fields.back().Numbers();
    sink.PutWhole('d', length);
  }
  sink.PutWhole('p', IndexOf(number));
  for (const TransmitField &field : fields) {
    const bool isVariable = field.count == TransmitField::kVariable;
    const bool isNeeded = field.use != XField::None || isVariable;
    PrintField(field, isNeeded ? valuesOf(field.use) : std::vector<double>(),
               isVariable ? length : std::max(field.count, 1));
  }
  for (int i = 0; i < style.userWords; ++i) sink.PutWhole('d', i);
}

void TransmitPrinter::PrintField(const TransmitField &field, const std::vector<double> &values, int count) {
  for (int i = 0; i < count; ++i) {
    const auto value = [&](int part) {
      const std::size_t at = i * field.Numbers() + part;
      if (at < values.size()) return values[at];
      if (field.use == XField::Sense) return double('+');
      return field.use == XField::None && style.edits && field.code != 'c' ? style.edits->Int(0, 100) : 0.0;
    };
    if (field.code == 'p') {
      sink.PutWhole('p', IndexOf(value(0)));
    } else if (field.Numbers() == 3 && sink.IsText() && std::isnan(value(0))) {
      // One mark stands for the whole vector, while binary writes three numbers. The test looks at
      // the first alone, so the other two must be NaN as well.
      sink.Raw("?");
    } else {
      for (int part = 0; part < field.Numbers(); ++part) sink.Put(field.code, value(part));
    }
  }
}

const std::vector<TransmitField> &TransmitPrinter::LayoutOf(XType type) {
  if (const auto known = layouts.find(type); known != layouts.end()) return known->second;
  constexpr int kAsBase = 255;
  const std::vector<TransmitField> *base = transmit_BaseLayout(static_cast<int>(type));
  if (!base) {  // a list of links, behind a number
    // This comes before the look at withLayouts, so such a list has its layout printed in either
    // style.
    sink.PutWhole('u', 2);
    for (const char *name : {"A_LIST", "a list", "length"}) sink.PutName('u', name);
    sink.PutWhole('n', 0);
    sink.PutWhole('p', 0);
    sink.PutName('u', "d");
    sink.PutName('u', "items");
    sink.PutWhole('n', 1011);
    sink.PutWhole('p', 1);
    sink.Put('l', true);
    return layouts[type] = {{'d'}, {'p', XField::Parts, TransmitField::kVariable}};
  }
  if (!style.withLayouts) return layouts[type] = *base;
  if (!style.edits || style.edits->Chance(0.3)) {
    sink.PutWhole('u', kAsBase);
    return layouts[type] = *base;
  }
  return layouts[type] = PrintEdits(*base);
}

// Their number stands before them, so they are laid out twice.
std::vector<TransmitField> TransmitPrinter::PrintEdits(const std::vector<TransmitField> &base) {
  // PrintAdded writes to the member too, so swapping it sends all the edits aside. The first sink
  // then comes back and takes the number of fields, followed by the edits.
  Sink whole = std::move(sink);
  sink = Sink(style.form);
  std::vector<TransmitField> fields;
  for (const TransmitField &field : base) {
    while (style.edits->Chance(0.2)) {
      sink.Put('c', 'I');
      PrintAdded(fields);
    }
    const bool isNeeded = field.use != XField::None || field.count == TransmitField::kVariable;
    const bool isKept = isNeeded || style.edits->Chance(0.7);
    // Of two base fields with one needed, the letters may be C, D, A and Z: one kept, one dropped,
    // one added at the end, and the number printed is 2.
    sink.Put('c', isKept ? 'C' : 'D');
    if (isKept) fields.push_back(field);
  }
  // Nothing may follow a variable field. Otherwise at least one field is added, and more until
  // there is one that nodes carry, because PrintNode takes fields.back().
  if (base.back().count != TransmitField::kVariable) {
    do {
      sink.Put('c', 'A');
      PrintAdded(fields);
    } while (fields.empty());
  }
  sink.Put('c', 'Z');
  const std::string edits = sink.Unbroken();
  sink = std::move(whole);
  sink.PutWhole('u', static_cast<int>(fields.size()));
  sink.Raw(edits);
  return fields;
}

void TransmitPrinter::PrintAdded(std::vector<TransmitField> &fields) {
  constexpr std::string_view kCodes = "unwdtfclpvhib";
  TransmitField field{.code = kCodes[style.edits->Int(0, int(kCodes.size()) - 1)]};
  // Such a field is described among the edits, but nodes carry no value for it, so it is neither
  // kept nor counted.
  const bool isAbsent = style.edits->Chance(0.1);
  field.count = isAbsent ? TransmitField::kVariable : style.edits->Chance(0.8) ? 0 : style.edits->Int(2, 5);
  sink.PutName('u', "owner");
  sink.PutWhole('n', field.code == 'p' ? 12 : 0);
  sink.PutWhole('p', field.count);
  if (field.code != 'p') sink.PutName('u', {&field.code, 1});
  if (isAbsent) sink.Put('l', false);
  if (!isAbsent) fields.push_back(field);
}

int TransmitWriter::Add(XType type, const Values &values) {
  nodes.push_back({type, values});
  return Count();
}

void TransmitWriter::Set(int node, XField field, const TransmitValue &value) {
  nodes[node - 1].values.insert_or_assign(field, value);
}

// Gives a shared empty vector for what wasn't set, so callers can't tell unset from set to
// nothing.
const std::vector<double> &TransmitWriter::Get(int node, XField field) const {
  static const std::vector<double> kNothing;
  const auto found = nodes[node - 1].values.find(field);
  return found == nodes[node - 1].values.end() ? kNothing : found->second.numbers;
}

std::string TransmitWriter::Write(const TransmitStyle &style) const { return TransmitPrinter(*this, style).Print(); }
