// Instances become placed copies of their blocks' members.
#include <algorithm>
#include <set>

#include "kits/opennurbs/shapes.h"
#include "kits/opennurbs/tables.h"

namespace {

// Place and PlaceMember call each other, so this also bounds the stack.
constexpr std::size_t kDeepestNesting = 64;
constexpr int kBytesOfPlacing = 512;  // also of one that gives nothing, so that blocks can't multiply without end

// Places the members of a block, and those of blocks inside it, by recursion. It keeps references
// and pointers to what it is given, so the entries must stay where they are while it is in use.
class Placer {
 public:
  Placer(const std::vector<Entry> &entries, const BlockTable &blockTable, ON_BinaryArchive &file, ON_Model &filled)
      : blocks(blockTable), archive(file), model(filled) {
    for (const Entry &entry : entries) byId.emplace(entry.id, &entry);
  }

  void Place(const Instance &instance, const ON_3dmObjectAttributes &attributes) {
    const auto block = blocks.find(instance.block);
    // A block inside itself would never end, so it is refused and counts as one lost face, like a
    // block that is missing or nested too deep.
    const bool holdsItself = std::ranges::count(around, instance.block) > 0;
    if (block == blocks.end() || holdsItself || around.size() == kDeepestNesting) {
      ++model.lostFaces;
      return;
    }
    around.push_back(instance.block);
    for (const std::string &id : block->second) {
      if (!archive.Spend(kBytesOfPlacing)) break;
      const auto member = byId.find(id);
      // Faces that a member lost when it was read are counted again for each of its placings.
      model.lostFaces += member == byId.end() ? 1 : member->second->lostFaces;
      if (member != byId.end()) PlaceMember(*member->second, instance.xform, attributes);
    }
    around.pop_back();
  }

 private:
  void PlaceMember(const Entry &member, const Affine &xform, const ON_3dmObjectAttributes &parent) {
    const ON_3dmObjectAttributes attributes = Inherited(member.attributes, parent);
    // The transforms are multiplied on the way down, so a shape is transformed only once, by the
    // whole product.
    if (member.instance) Place({member.instance->block, xform * member.instance->xform}, attributes);
    for (const ON_Geometry &shape : member.shapes) {
      if (!archive.Spend(BytesOf(shape) + attributes.name.size())) return;
      // A copy is transformed, as the member may be placed again elsewhere.
      model.objects.push_back({shape, attributes});
      ON_Transform(xform, model.objects.back().geometry);
    }
  }

  // What the parent takes from its layer is not that of the member's layer.
  ON_3dmObjectAttributes Inherited(ON_3dmObjectAttributes own, const ON_3dmObjectAttributes &parent) const {
    const ON_Layer layer =
        parent.layer >= 0 && parent.layer < std::ssize(model.layers) ? model.layers[parent.layer] : ON_Layer{};
    const bool colorInherited = own.colorSource == ON_Source::Parent;
    // A colour that comes from the parent's material needs that material too, even if the member
    // has one of its own.
    if (own.materialSource == ON_Source::Parent || (colorInherited && parent.colorSource == ON_Source::Material)) {
      own.material = parent.materialSource == ON_Source::Object ? parent.material : layer.material;
      own.materialSource = ON_Source::Object;
    }
    if (!colorInherited) return own;
    // With the parent on layer 2 and coloured by it, a member on layer 5 gets the colour of layer
    // 2 as its own, while a member on layer 2 goes on following the layer.
    const bool fromOtherLayer = parent.colorSource == ON_Source::Layer && parent.layer != own.layer;
    own.color = fromOtherLayer ? layer.color : parent.color;
    own.colorSource = fromOtherLayer ? ON_Source::Object : parent.colorSource;
    return own;
  }

  const BlockTable &blocks;
  ON_BinaryArchive &archive;
  ON_Model &model;
  std::map<std::string_view, const Entry *> byId;
  std::vector<std::string> around;  // the blocks that are being placed
};

// Outside all blocks there is no parent, so the layer decides. Inherited relies on this: the
// parent attributes it gets never refer to a further parent.
ON_3dmObjectAttributes WithoutParent(ON_3dmObjectAttributes attributes) {
  for (ON_Source *source : {&attributes.colorSource, &attributes.materialSource}) {
    if (*source == ON_Source::Parent) *source = ON_Source::Layer;
  }
  return attributes;
}

}  // namespace

void PlaceEntries(std::vector<Entry> entries, const BlockTable &blocks, ON_BinaryArchive &archive, ON_Model &model) {
  Placer placer(entries, blocks, archive, model);
  std::set<std::string_view> members;
  for (const auto &[block, ids] : blocks) members.insert(ids.begin(), ids.end());
  for (Entry &entry : entries) {
    if (entry.isMember) continue;
    const ON_3dmObjectAttributes attributes = WithoutParent(entry.attributes);
    model.lostFaces += entry.lostFaces;
    if (entry.instance) placer.Place(*entry.instance, attributes);
    for (ON_Geometry &shape : entry.shapes) {
      // An entry can stand on its own and be listed in a block as well. Its shapes are then
      // copied, since an instance later in the loop may still need them.
      model.objects.push_back(
          {members.contains(entry.id) ? ON_Geometry(shape) : ON_Geometry(std::move(shape)), attributes});
    }
  }
}
