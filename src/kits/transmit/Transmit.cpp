/*
 * Decodes transmit data into a store of nodes, and answers questions about their fields. A reader
 * takes the head, then node after node up to the end mark, and appends the links and numbers to
 * two arrays that all nodes share; a node keeps only where its own begin, and its layout gives the
 * offsets from there. Failures aren't passed up step by step: the source remembers the first one,
 * and the loops and the end of the reading ask for it. Nodes point into the store, so they last
 * only until the next Decode.
 */
#include "kits/transmit/Transmit.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "kits/transmit/TransmitSource.h"
#include "kits/transmit/TransmitStore.h"

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr double kMostMetres = 1000;
constexpr std::string_view kKeyStart = "SCH_", kBaseKey = "_13006";
constexpr int kPerVersion = 100'000;  // the key has version, release and build in one number
constexpr int kEnd = 1, kAsBase = 255;

// Directions, axes and radii are not held to the limit. Control points and knots share the use
// Values, so the field alone can't tell which are places.
bool IsPlace(XField field) {
  using enum XField;
  return std::ranges::count(std::initializer_list{P, P1, P2, Translation, Points}, field) > 0;
}

// A node gives one length, so it can have one variable field. It must be the last, since the
// offset of a field behind it would differ from node to node.
bool OnlyLastIsVariable(const std::vector<TransmitField> &fields) {
  const auto variable = std::ranges::find(fields, TransmitField::kVariable, &TransmitField::count);
  return variable == fields.end() || variable + 1 == fields.end();
}

}  // namespace

// Reads the data into a store.
class TransmitReader {
 public:
  TransmitReader(std::string_view bytes, TransmitStore &itsStore) : source(bytes), store(itsStore) {}

  Status Read();
  Status ReadHead();
  int Version() const { return version; }

 private:
  void ReadNode(int type);
  void ReadField(const TransmitField &field, int count);
  void ReadNumbers(const TransmitField &field);
  double ReadNumber(char code);
  int ReadLength();

  const TransmitLayout *LayoutOf(int type);
  std::vector<TransmitField> ReadLayout(int type);
  std::vector<TransmitField> ReadEdits(const std::vector<TransmitField> &base);
  void ReadAddedField(std::vector<TransmitField> &fields);

  TransmitSource source;
  TransmitStore &store;
  // ReadHead sets these three, so it has to run before any node is read.
  bool hasLayouts = false;
  int userWords = 0;
  int version = 0;
};

Status TransmitReader::Read() {
  QX_TRY(ReadHead());
  while (source.IsSound()) {
    const int type = source.Integer('n');
    if (type == kEnd) break;
    ReadNode(type);
  }
  // An index follows the end mark too, so data that stop right at the mark count as damaged.
  source.Integer('p');
  return source.IsSound() && !store.nodes.empty() && store.Connect() ? Status::Ok : Status::ReadFailed;
}

// Passes over the title, and takes the schema key and the number of user words.
Status TransmitReader::ReadHead() {
  source.Title();
  const std::string key = source.Characters(source.Integer('d'));
  if (!source.IsSound()) return Status::ReadFailed;
  if (!key.starts_with(kKeyStart) || !key.ends_with(kBaseKey)) return Status::Unsupported;
  // Three underscores, as in SCH_2700150_26104_13006, mean that layouts come with the nodes. With
  // two, as in SCH_1300000_13006, the base layouts hold as they are.
  hasLayouts = std::ranges::count(key, '_') == 3;
  std::from_chars(key.data() + kKeyStart.size(), key.data() + key.size(), version);
  // 2700150 gives 27. Without a number after the start of the key the version stays 0.
  version /= kPerVersion;
  if (hasLayouts) source.Integer('n');
  userWords = source.Integer('d');
  return Status::Ok;
}

// Nodes.

void TransmitReader::ReadNode(int type) {
  TransmitNode node;
  node.store = &store;
  // The first node of a type may bring its layout along, ahead of its length and index, so this
  // comes before both.
  node.layout = LayoutOf(type);
  if (!node.layout || store.numbers.size() > std::numeric_limits<std::uint32_t>::max()) return source.Fail();
  if (node.layout->IsVariable()) node.length = ReadLength();
  node.index = source.Integer('p');
  // 0 stands for "none" in links, so no node may have it.
  if (node.index <= 0) return source.Fail();
  node.firstLink = static_cast<std::uint32_t>(store.links.size());
  node.firstNumber = static_cast<std::uint32_t>(store.numbers.size());
  for (const TransmitField &field : node.layout->Fields()) {
    const int count = field.count == TransmitField::kVariable ? node.length : std::max(field.count, 1);
    ReadField(field, count);
  }
  for (int i = 0; i < userWords && source.IsSound(); ++i) source.Integer('d');
  // The root is the node that comes first in the data, whatever its index.
  if (store.nodes.empty()) store.rootIndex = node.index;
  store.nodes.push_back(node);
}

// Reads how many items follow. No item takes less than a byte, which keeps memory within bounds.
int TransmitReader::ReadLength() {
  const int length = source.Integer('d');
  if (length >= 0 && static_cast<std::size_t>(length) <= source.BytesLeft()) return length;
  source.Fail();
  return 0;
}

// Appends in the order of the fields and skips those without a use, just as the constructor of
// TransmitLayout counts its offsets. The two must stay in step.
void TransmitReader::ReadField(const TransmitField &field, int count) {
  for (int i = 0; i < count && source.IsSound(); ++i) {
    if (field.code != 'p') {
      ReadNumbers(field);
    } else if (const std::int32_t index = source.Integer('p'); field.use != XField::None) {
      store.links.push_back(index);
    }
  }
}

void TransmitReader::ReadNumbers(const TransmitField &field) {
  // In text one '?' stands for a whole vector. Three NaNs are stored for it all the same, so that
  // the offsets behind it hold.
  const bool isSet = field.Numbers() != 3 || source.StartsVector();
  for (int i = 0; i < field.Numbers(); ++i) {
    const double number = isSet ? ReadNumber(field.code) : kNaN;
    if (field.use == XField::None) continue;
    // NaN passes, as it compares false.
    if (std::abs(number) > kMostMetres && IsPlace(field.use)) source.Fail();
    store.numbers.push_back(number);
  }
}

double TransmitReader::ReadNumber(char code) {
  switch (code) {
    case 'c': return source.Character();
    case 'l': return source.Truth();
    case 'f':
    case 'v':
    case 'h':
    case 'i':
    case 'b': return source.Real();
    // Whole numbers have at most 32 bits, which a double holds exactly.
    default: return source.Integer(code);
  }
}

// Layouts.

const TransmitLayout *TransmitReader::LayoutOf(int type) {
  // A layout is in the data only at the first node of its type, so it must not be read again.
  // Nodes keep the pointer, so entries have to stay in place as others are added.
  if (const auto known = store.layouts.find(type); known != store.layouts.end()) return &known->second;
  std::vector<TransmitField> fields = ReadLayout(type);
  if (!source.IsSound()) return nullptr;
  return &store.layouts.emplace(type, TransmitLayout(static_cast<XType>(type), std::move(fields))).first->second;
}

std::vector<TransmitField> TransmitReader::ReadLayout(int type) {
  const std::vector<TransmitField> *base = transmit_BaseLayout(type);
  const int count = hasLayouts ? source.Integer('u') : kAsBase;
  std::vector<TransmitField> fields;
  if (count == kAsBase) {
    if (!base) source.Fail();
    return base ? *base : fields;
  }
  if (base) {
    fields = ReadEdits(*base);
  } else {
    for (int i = 0; i < 2; ++i) source.Characters(source.Integer('u'));
    for (int i = 0; i < count && source.IsSound(); ++i) ReadAddedField(fields);
  }
  if (std::ssize(fields) != count || !OnlyLastIsVariable(fields)) source.Fail();
  // No base layout exists for part lists, and fields read from the data have no use, so without
  // this the parts would be passed over.
  if (static_cast<XType>(type) == XType::PartList && !fields.empty()) fields.back().use = XField::Parts;
  return fields;
}

// The fields of a layout that is given as edits to a base. Base fields that are not reached are dropped.
std::vector<TransmitField> TransmitReader::ReadEdits(const std::vector<TransmitField> &base) {
  std::vector<TransmitField> fields;
  // With base fields a, b and c, the edits C, D, A, Z keep a, drop b, append a new field and leave
  // c out. The count ahead of them must then be 2.
  for (auto field = base.begin(); source.IsSound();) {
    const char edit = source.Character();
    if (edit == 'Z') break;
    if (edit == 'I' || edit == 'A') {
      ReadAddedField(fields);
    } else if ((edit == 'C' || edit == 'D') && field != base.end()) {
      if (edit == 'C') fields.push_back(*field);
      ++field;
    } else {
      source.Fail();
    }
  }
  return fields;
}

// Appends a field that the base lacks. Some fields are named, but are not in the data, and are left out.
void TransmitReader::ReadAddedField(std::vector<TransmitField> &fields) {
  source.Characters(source.Integer('u'));
  const bool isLink = source.Integer('n') != 0;
  TransmitField field{.count = source.Integer('p')};
  if (!isLink) {
    const std::string code = source.Characters(source.Integer('u'));
    if (code.size() != 1 || std::string_view("unwdtfclpvhib").find(code) == std::string_view::npos) source.Fail();
    field.code = code.empty() ? 'p' : code.front();
  }
  // Only a variable field is followed by a truth that tells whether nodes have it.
  const bool isThere = field.count != TransmitField::kVariable || source.Truth();
  if (isThere) fields.push_back(field);
}

// The public face.

XType TransmitNode::Type() const { return layout->Type(); }

std::size_t TransmitNode::Count(XField field) const {
  const TransmitLayout::Place &place = layout->Of(field);
  if (place.numbers == 0) return 0;
  return place.count == TransmitField::kVariable ? length : std::max(place.count, 1);
}

const TransmitNode *TransmitNode::Link(XField field, std::size_t item) const {
  const TransmitLayout::Place &place = layout->Of(field);
  if (place.code != 'p' || item >= Count(field)) return nullptr;
  // Needs the nodes in order of index without gaps: index 7 is at place 6.
  const std::int32_t target = store->links[firstLink + place.offset + item];
  return target == 0 ? nullptr : &store->nodes[target - 1];
}

std::span<const double> TransmitNode::Numbers(XField field) const {
  const TransmitLayout::Place &place = layout->Of(field);
  if (place.numbers == 0 || place.code == 'p') return {};
  return {store->numbers.data() + firstNumber + place.offset, Count(field) * place.numbers};
}

// Here `item` counts single numbers, not vectors: 4 is the y of the second vector.
double TransmitNode::Number(XField field, std::size_t item) const {
  const std::span<const double> numbers = Numbers(field);
  return item < numbers.size() ? numbers[item] : kNaN;
}

Vec3 TransmitNode::Vector(XField field, std::size_t item) const {
  return {Number(field, 3 * item), Number(field, 3 * item + 1), Number(field, 3 * item + 2)};
}

// A field that is lacking gives NaN, which equals neither, and so false.
bool TransmitNode::Flag(XField field) const { return Number(field) == (layout->Of(field).code == 'c' ? '+' : 1); }

char TransmitNode::Letter(XField field) const {
  return layout->Of(field).code == 'c' ? static_cast<char>(Number(field)) : '\0';
}

// There is a store from the start, so the other methods needn't test for null.
TransmitData::TransmitData() : store(std::make_unique<TransmitStore>()) {}
// Defined here because the header only declares TransmitStore, and deleting it takes the full
// type.
TransmitData::~TransmitData() = default;

Status TransmitData::Decode(std::string_view bytes) {
  store = std::make_unique<TransmitStore>();
  const Status status = TransmitReader(bytes, *store).Read();
  // Drops what was read before the failure, so that no half-connected graph can be reached.
  if (status != Status::Ok) store = std::make_unique<TransmitStore>();
  return Finish(status);
}

// Reads only the head, which adds nothing to the store, so data decoded earlier stay. The problem
// is replaced, though.
Status TransmitData::DecodeVersion(std::string_view start, int &version) {
  TransmitReader reader(start, *store);
  QX_TRY(Finish(reader.ReadHead()));
  version = reader.Version();
  return Status::Ok;
}

Status TransmitData::Finish(Status status) {
  problem = status == Status::Ok            ? ""
            : status == Status::Unsupported ? "The file's format is too old. Please export the part as STEP."
                                            : "The file is damaged.";
  return status;
}

const TransmitNode *TransmitData::Root() const { return store->Find(store->rootIndex); }
const TransmitNode *TransmitData::Find(int index) const { return store->Find(index); }
std::span<const TransmitNode> TransmitData::Nodes() const { return store->nodes; }
