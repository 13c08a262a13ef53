// Layers. Every curve and surface lies on one, and new ones go on the current layer.
//
// There is always a layer 0, which is never removed, and one layer is current. Names are unique (UniqueName.h).
// An index that names no layer is ignored.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/containers/owned.h"
#include "cfiles/base/status.h"
#include "cfiles/mesh/ImportRecords.h"
#include "objects/MObject.h"

class InputFile;
class MDataBase;
class OutputFile;

// A quiet one: red moves and clashes have to stand out from the part.
inline constexpr RgbColor kNewLayerColor{120, 140, 170};

struct LayerRecord {
  std::string name;      // code page 1252; changed through CLayerMan::RenameLayer
  bool current = false;  // changed through CLayerMan::SetCurrentLayer
  bool visible = true;
  bool selectable = true;
  RgbColor color;
  bool fromImport = false;  // these two are only carried through the part file
  std::int32_t value = 0;
};

class CLayer : public MObject {
 public:
  explicit CLayer(LayerRecord properties) : MObject(0), record(MakeOwned<LayerRecord>(std::move(properties))) {}

  Owned<LayerRecord> record;  // never null; keeps its address when it passes to another layer
  int index = -1;             // where it was added, and where undo puts it back
};

using LayerList = std::vector<Owned<CLayer>>;

// The layer with which every part starts.
Owned<CLayer> layers_MakeDefault();

enum class ListMerge { Append, Replace };

class CLayerMan {
 public:
  CLayerMan();

  int GetCount() const { return static_cast<int>(layers.size()); }
  const LayerList &GetLayers() const { return layers; }
  // Null or -1 where there is none.
  CLayer *GetLayerAt(int index) const;
  LayerRecord *GetLayerRecordAt(int index) const;
  int IndexOfLayer(const CLayer *layer) const;
  CLayer *FindLayerByName(std::string_view name) const;

  CLayer &GetCurrentLayer() const;
  int GetCurrentLayerIndex() const { return IndexOfLayer(&GetCurrentLayer()); }
  void SetCurrentLayer(int index);

  // At the end.
  CLayer &AddLayer(LayerRecord properties);
  void RenameLayer(int index, std::string_view name);
  // Exchanges names, flags and colours; the objects stay on their CLayer, and so change places too.
  void SwapLayerRecords(int i, int j);

  // For undo: hands a layer over, and takes it back; at the end when there are fewer than `index`. Removing gives null
  // for layer 0. Whoever frees a removed layer first calls MDataBase::EnsureLayers.
  Owned<CLayer> RemoveLayerAt(int index);
  void InsertLayerAt(Owned<CLayer> layer, int index);

  // Frees all layers but the first that hold nothing, or only deleted objects.
  void PurgeEmptyLayers(MDataBase &database);

  // The layers of a part file; an empty list changes nothing. Appended ones are not current. Replace only when no
  // object is left.
  void AddLayers(ListMerge merge, LayerList list);
  // The layers of a drawing. One whose name is there already gives that layer its colour and visibility.
  void MergeImportedLayers(const ImportedLayerTable &table);

  // In the part file. The layers that are read belong to no manager yet.
  Status WriteChunk(OutputFile &file) const;
  static Status ReadChunk(InputFile &file, LayerList &list);

 private:
  CLayer &Append(Owned<CLayer> layer);
  std::string UniqueName(std::string_view wanted, const CLayer *renamed = nullptr) const;

  LayerList layers;
};
