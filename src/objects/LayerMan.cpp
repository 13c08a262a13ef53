/*
 * Keeps the ordered list of layers, with unique names and one of them current, and reads and
 * writes it in the part file. New layers pass through Append, which makes the name unique and
 * notes the position, while undo puts a layer back through InsertLayerAt. Objects point to a
 * CLayer, not to an index or a record, so whoever frees layers must first move the objects off
 * them.
 */
#include "objects/LayerMan.h"

#include <algorithm>
#include <unordered_set>

#include "cfiles/base/files/archive.h"
#include "cfiles/base/host/usermessage.h"
#include "cfiles/base/text/text.h"
#include "objects/MDataBase.h"
#include "objects/UniqueName.h"

namespace {

constexpr int kRecordBytes = 152;

// The fields have no tags, so their order and widths must be the same here and in ReadRecord.
void WriteRecord(const LayerRecord &layer, OutputFile &file) {
  archive_WriteText(layer.name, kUniqueNameBytes, file);
  archive_WriteFlag(layer.current, file);
  archive_WriteFlag(layer.visible, file);
  archive_WriteAll(file, layer.color.red, layer.color.green, layer.color.blue, layer.value);
  archive_WriteFlag(layer.fromImport, file);
  archive_WriteFlag(layer.selectable, file);
}

Status ReadRecord(InputFile &file, LayerRecord &layer) {
  QX_TRY(archive_ReadText(layer.name, kUniqueNameBytes, file));
  QX_TRY(archive_ReadFlag(layer.current, file));
  QX_TRY(archive_ReadFlag(layer.visible, file));
  QX_TRY(archive_ReadAll(file, layer.color.red, layer.color.green, layer.color.blue, layer.value));
  QX_TRY(archive_ReadFlag(layer.fromImport, file));
  return archive_ReadFlag(layer.selectable, file);
}

}  // namespace

Owned<CLayer> layers_MakeDefault() {
  // Names in the records are in code page 1252, so the UTF-8 text is converted first.
  const std::string name = text_Utf8ToCp1252(appsup_Text({62593, "Default"}));
  return MakeOwned<CLayer>(LayerRecord{.name = name, .current = true, .color = kNewLayerColor});
}

CLayerMan::CLayerMan() { Append(layers_MakeDefault()); }

CLayer *CLayerMan::GetLayerAt(int index) const {
  return index >= 0 && index < GetCount() ? layers[index].get() : nullptr;
}

LayerRecord *CLayerMan::GetLayerRecordAt(int index) const {
  const CLayer *layer = GetLayerAt(index);
  return layer ? layer->record.get() : nullptr;
}

int CLayerMan::IndexOfLayer(const CLayer *layer) const {
  const auto found = std::ranges::find(layers, layer, &Owned<CLayer>::get);
  return found == layers.end() ? -1 : static_cast<int>(found - layers.begin());
}

CLayer *CLayerMan::FindLayerByName(std::string_view name) const {
  const auto found = std::ranges::find_if(layers, [&](auto &layer) { return names_Match(layer->record->name, name); });
  return found == layers.end() ? nullptr : found->get();
}

CLayer &CLayerMan::GetCurrentLayer() const {
  const auto found = std::ranges::find_if(layers, [](auto &layer) { return layer->record->current; });
  // When no layer has the flag, the first one stands in; the list must not be empty.
  return found == layers.end() ? *layers.front() : **found;
}

void CLayerMan::SetCurrentLayer(int index) {
  if (!GetLayerAt(index)) return;
  for (Owned<CLayer> &layer : layers) layer->record->current = layer == layers[index];
}

CLayer &CLayerMan::AddLayer(LayerRecord properties) {
  CLayer &layer = Append(MakeOwned<CLayer>(std::move(properties)));
  // Append keeps the flag as given, so for a moment two layers may be current; this clears the
  // other.
  if (layer.record->current) SetCurrentLayer(layer.index);
  return layer;
}

void CLayerMan::RenameLayer(int index, std::string_view name) {
  // The layer itself is left out of the names taken, or giving it its present name would count as
  // a clash.
  if (CLayer *layer = GetLayerAt(index)) layer->record->name = UniqueName(name, layer);
}

void CLayerMan::SwapLayerRecords(int i, int j) {
  if (GetLayerAt(i) && GetLayerAt(j)) std::swap(layers[i]->record, layers[j]->record);
}

Owned<CLayer> CLayerMan::RemoveLayerAt(int index) {
  if (index == 0 || !GetLayerAt(index)) return nullptr;
  // Done while the layer is still in the list, so that a current one remains and the removed
  // record no longer has the flag.
  if (layers[index]->record->current) SetCurrentLayer(0);
  Owned<CLayer> removed = std::move(layers[index]);
  layers.erase(layers.begin() + index);
  return removed;
}

void CLayerMan::InsertLayerAt(Owned<CLayer> layer, int index) {
  layer->record->current = false;
  layer->record->name = UniqueName(layer->record->name);
  // The lower limit of 1 keeps layer 0 in front. With 3 layers, index 0 becomes 1 and index 7
  // becomes 3, the end.
  layers.insert(layers.begin() + std::clamp(index, 1, GetCount()), std::move(layer));
}

void CLayerMan::PurgeEmptyLayers(MDataBase &database) {
  std::unordered_set<const CLayer *> inUse;
  for (const MGraphic *object : database.GetObjects(kAllObjects)) inUse.insert(object->layer);
  // Holds the removed layers until the function ends. Deleted objects don't count as use and may
  // still point to them, so EnsureLayers has to run before they are freed.
  LayerList purged;
  // Backwards, because each removal shifts the layers behind it.
  for (int index = GetCount() - 1; index > 0; --index) {
    if (!inUse.contains(layers[index].get())) purged.push_back(RemoveLayerAt(index));
  }
  database.EnsureLayers();
}

void CLayerMan::AddLayers(ListMerge merge, LayerList list) {
  // Without this, Replace would leave no layer at all, and GetCurrentLayer relies on a first one.
  if (list.empty()) return;
  if (merge == ListMerge::Replace) layers.clear();
  for (Owned<CLayer> &layer : list) {
    if (merge == ListMerge::Append) layer->record->current = false;
    Append(std::move(layer));
  }
  // Settles the flags: if several layers in a replacing list claim to be current, the first wins,
  // and if none does, layer 0 is taken.
  SetCurrentLayer(GetCurrentLayerIndex());
}

void CLayerMan::MergeImportedLayers(const ImportedLayerTable &table) {
  for (const ImportLayerRecord &imported : table) {
    CLayer *layer = FindLayerByName(imported.name);
    if (!layer) layer = &AddLayer({.name = imported.name});
    LayerRecord &record = *layer->record;
    // The whole record is replaced, so `selectable` and `value` go back to their defaults. The
    // CLayer stays, and with it the objects on it.
    record = {.name = names_MakeUnique(imported.name, {}),
              .current = record.current,
              .visible = imported.visible,
              .color = imported.color,
              .fromImport = true};
  }
}

Status CLayerMan::WriteChunk(OutputFile &file) const {
  archive_WriteCount(GetCount(), file);
  for (const Owned<CLayer> &layer : layers) WriteRecord(*layer->record, file);
  return file.status();
}

Status CLayerMan::ReadChunk(InputFile &file, LayerList &list) {
  int count = 0;
  QX_TRY(archive_ReadCount(count, kRecordBytes, file));
  LayerList read;
  while (count-- > 0) QX_TRY(ReadRecord(file, *read.emplace_back(MakeOwned<CLayer>(LayerRecord{}))->record));
  // Handed over only once all records are read, so a failure midway leaves the caller's list as it
  // was.
  list = std::move(read);
  return Status::Ok;
}

CLayer &CLayerMan::Append(Owned<CLayer> layer) {
  layer->record->name = UniqueName(layer->record->name);
  // Taken before the layer is added, so it equals the new position. Later removals and insertions
  // don't update it.
  layer->index = GetCount();
  return *layers.emplace_back(std::move(layer));
}

std::string CLayerMan::UniqueName(std::string_view wanted, const CLayer *renamed) const {
  // These are views of the names in the records, good only while no record changes.
  std::vector<std::string_view> taken;
  for (const Owned<CLayer> &layer : layers) {
    if (layer.get() != renamed) taken.push_back(layer->record->name);
  }
  return names_MakeUnique(wanted, taken);
}
