/*
 * Reads a mesh of triangles and quads from its chunk. The faces come first and are tested against
 * the vertex count that the head claims; the coordinates follow, as plain floats or, in the newer
 * form, as a block with a checksum that may be deflated. Failed checks go to the archive and not
 * to a return value, so reading can run on after them.
 */
#include <zlib.h>

#include "kits/opennurbs/shapes.h"

namespace {

constexpr int kVertexBytes = 3 * sizeof(float), kBestPacking = 1032;

int ReadVertexNumber(Chunk &data, int width) {
  return width == 1 ? data.Byte() : width == 2 ? data.Read<std::uint16_t>() : data.Int();
}

void ReadFaces(Chunk &data, int count, int vertices, ON_Mesh &mesh) {
  const int width = data.Int();
  if (!data.archive.Require(width == 1 || width == 2 || width == 4)) return;
  Chunk numbers(data.archive, data.Bytes(std::int64_t{4} * width * count));
  mesh.faces.resize(data.archive.broken ? 0 : count);
  for (std::array<int, 4> &face : mesh.faces) {
    for (int &corner : face) {
      corner = ReadVertexNumber(numbers, width);
      data.archive.Require(corner >= 0 && corner < vertices);
    }
  }
}

std::string Inflated(std::string_view packed, std::int64_t size, ON_BinaryArchive &archive) {
  // The first test refuses a size that no deflated data can reach. Three times the size covers the
  // bytes and their vertices, where each float becomes a double.
  if (!archive.Require(size <= kBestPacking * std::ssize(packed)) || !archive.Spend(3 * size)) return {};
  std::string bytes(size, '\0');
  uLongf got = size;
  const int result = uncompress(reinterpret_cast<Bytef *>(bytes.data()), &got,
                                reinterpret_cast<const Bytef *>(packed.data()), packed.size());
  // A stream that ends early also gives Z_OK, so the length is compared too.
  archive.Require(result == Z_OK && got == bytes.size());
  return bytes;
}

std::string ReadPacked(Chunk &data, std::int64_t size) {
  data.archive.Require(data.Read<std::uint32_t>() == size);
  const std::uint32_t sum = data.Read<std::uint32_t>();
  const std::string bytes =
      data.Byte() == 0 ? std::string(data.Bytes(size)) : Inflated(data.Wrapper().Rest(), size, data.archive);
  data.archive.Require(crc32_z(0, reinterpret_cast<const Bytef *>(bytes.data()), bytes.size()) == sum);
  return bytes;
}

void ReadVertices(Chunk floats, ON_Mesh &mesh) {
  mesh.vertices.reserve(floats.Rest().size() / kVertexBytes);
  while (!floats.AtEnd()) {
    // Braces fix the order of the reads, which plain arguments would not.
    mesh.vertices.push_back({floats.Read<float>(), floats.Read<float>(), floats.Read<float>()});
    floats.archive.Require(IsFinite(mesh.vertices.back()));
  }
}

}  // namespace

ON_Mesh ReadMesh(Chunk &data) {
  const int major = data.Version().major, vertices = data.Int(), faces = data.Count(4);
  data.archive.Require((major == 1 || major == 3) && vertices >= 0);
  data.Skip(148);
  for (int extra = 0; extra < 5; ++extra) {
    if (data.Byte() != 0) data.Wrapper();
  }
  ON_Mesh mesh;
  ReadFaces(data, faces, vertices, mesh);
  // Would overflow an int beyond 178 million vertices.
  const std::int64_t size = std::int64_t{kVertexBytes} * vertices;
  if (major == 1) {
    data.archive.Require(data.Int() == vertices);
    ReadVertices({data.archive, data.Bytes(size)}, mesh);
  } else if (vertices > 0) {
    ReadVertices({data.archive, ReadPacked(data, size)}, mesh);
  }
  return mesh;
}
