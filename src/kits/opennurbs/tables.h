// The records of the tables, and the placing of blocks.
#pragma once

#include <map>

#include "kits/opennurbs/classes.h"
#include "kits/opennurbs/opennurbs.h"

// An object of another class gives the default layer or material.
ON_Layer ReadLayer(StoredObject object);
ON_Material ReadMaterial(StoredObject object);

// The ids of each block's members, by the block's.
using BlockTable = std::map<std::string, std::vector<std::string>>;
void ReadBlock(StoredObject object, BlockTable &blocks);

struct Instance {
  std::string block;
  Affine xform;
};

// An entry of the object table.
struct Entry {
  std::string id;
  bool isMember = false;  // of a block: it counts only where an instance places it
  ON_3dmObjectAttributes attributes;
  std::vector<ON_Geometry> shapes;
  std::optional<Instance> instance;
  int lostFaces = 0;
};
Entry ReadEntry(Chunk record);

// Fills the objects of the model, whose layers are there, and counts what is lost.
void PlaceEntries(std::vector<Entry> entries, const BlockTable &blocks, ON_BinaryArchive &archive, ON_Model &model);
