/*
 * Writes small documents with A3dsWriter, reads them back through a3ds_ReadDocument and checks the
 * error code, the partitions handed out and the bodies the kernel then holds. The fixture keeps
 * one partitions vector that successive reads fill, so a test also sees what a later read does to
 * the result of an earlier one. The kernel is shared by the whole process, which is why the
 * fixture clears it before a test starts.
 */
#include "converters/A3dsDocument.h"

#include "converters/a3dsfiles.h"
#include "kits/transmit/TransmitBodies.h"
#include "psbridge/psbridge.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

std::string BoxPartition() {
  TransmitWriter data;
  const int root = transmit_AddPartition(data, {transmit_AddBox(data, {}, {0.01, 0.02, 0.03})});
  return data.Write({.form = TransmitForm::BigEndian, .root = root});
}

// The count comes from deleting the parts, so it covers what was made since the last call. The
// version loop below relies on this: without the deletion its second round would find 4 bodies
// instead of 2.
int CountBodies() {
  std::int32_t count = 0;
  KernelTag *parts = nullptr;
  PSIFDeleteParts(&count, &parts);
  return count;
}

class A3dsDocument : public testing::Test {
 protected:
  A3dsDocument() {
    // The static makes the kernel start once for the process, although the fixture is built anew
    // for each test.
    static const int started = PSIFInitFrustrum("P_SCHEMA=/no/schema", "");
    EXPECT_EQ(started, 0);
    CountBodies();
  }

  std::int32_t Read(const std::string &bytes, const std::string &name = "a.a3mod") {
    return a3ds_ReadDocument(WriteTempFile(name, bytes), partitions);
  }

  const std::string box = BoxPartition();
  std::vector<KernelTag> partitions;
};

TEST_F(A3dsDocument, GivesItsPartitions) {
  // Four records, of which the second is empty and the third unwanted, so two partitions remain.
  // With dataVersion 0 no wanted flag is written, and the third box counts as well, which gives
  // three.
  const std::vector<A3dsRecord> records{{box}, {""}, {box, false}, {box}};
  for (const int version : {0, 1, 2, 3}) {
    SCOPED_TRACE(version);
    EXPECT_EQ(Read(A3dsWriter{.contentVersion = version, .compressed = version > 0}.File(records)), 0);
    EXPECT_EQ(partitions.size(), 2);
    EXPECT_EQ(CountBodies(), 2);
  }
  EXPECT_EQ(Read(A3dsWriter{.dataVersion = 0}.File(records)), 0);
  EXPECT_EQ(partitions.size(), 3);
  // The one record is unwanted: that is a success without partitions, and the three from the read
  // before must be gone from the vector.
  EXPECT_EQ(Read(A3dsWriter{.compressed = false}.File({{box, false}})), 0);
  EXPECT_TRUE(partitions.empty());
}

TEST_F(A3dsDocument, KnowsEveryKind) {
  const struct {
    const char *extension, *classId;
    std::uint32_t signature[2];
    int newestContents;
  } kinds[] = {
      {"a3mod", "3A404D805BD0D011AB60D80436000000", {0xA3D5CAD1, 0x375B07AA}, 3},
      {"A3DRW", "50D228A6F0B1D111ACDE6099C3000000", {0xA3D5CAD2, 0x9839E71E}, 3},
      {"a3des", "30ED032FDDB7D311922200104B2C6495", {0xA3D5CAD4, 0x69928164}, 3},
      {"a3dmt", "E7ACD453B849D2118612006008AF2836", {0xA3D5CAD5, 0xD69DA565}, 1},
      {"a3prf", "E3ACD453B849D2118612006008AF2836", {0xA3D5CAD7, 0x64619275}, 1},
  };
  for (const auto &[extension, classId, signature, newestContents] : kinds) {
    SCOPED_TRACE(extension);
    A3dsWriter writer{.signature = {signature[0], signature[1]}, .contentVersion = newestContents};
    // Two hex digits make one byte: for the first kind, i = 0 takes "3A" and i = 1 takes "40".
    for (int i = 0; i < 16; ++i) writer.classId[i] = std::stoi(std::string(classId + 2 * i, 2), nullptr, 16);
    EXPECT_EQ(Read(writer.File({{box}}), std::string("a.") + extension), 0);
    EXPECT_EQ(Read(writer.File({{box}}), "a.sldprt"), kA3dsNotOpened);
    // One version past the newest, such as 4 for a model or 2 for a3prf, must be refused by its
    // own error code.
    ++writer.contentVersion;
    EXPECT_EQ(Read(writer.File({{box}}), std::string("a.") + extension), kA3dsBadContents);
  }
}

TEST_F(A3dsDocument, RefusesWhatItCannotRead) {
  A3dsWriter other;
  other.classId[0] = 'x';
  EXPECT_EQ(Read(other.File({{box}})), kA3dsNotOpened);
  EXPECT_EQ(Read("no document"), kA3dsNotOpened);
  EXPECT_EQ(Read(A3dsWriter{.signature = {1, 2}, .contentVersion = 0, .compressed = false}.File({{box}})),
            kA3dsBadSignature);
  EXPECT_EQ(Read(A3dsWriter{.dataVersion = 2}.File({{box}})), kA3dsDamagedData);
  EXPECT_EQ(Read(A3dsWriter{.wrongSum = true}.File({{box}})), kA3dsDamagedData);
  EXPECT_TRUE(partitions.empty());
  // The box comes before the noise and stays in the vector, so a caller can get partitions along
  // with an error.
  EXPECT_GT(Read(A3dsWriter().File({{box}, {"noise"}})), 0);  // the kernel's error
  EXPECT_EQ(partitions.size(), 1);
}

TEST_F(A3dsDocument, SurvivesDamage) {
  for (const bool compressed : {false, true}) {
    ExpectSurvivesDamage(A3dsWriter{.compressed = compressed}.File({{box}}), "a.a3mod", [&](const std::string &path) {
      const std::int32_t error = a3ds_ReadDocument(path, partitions);
      // Damaged bytes may still yield bodies; deleting them keeps one variant from piling up on
      // the next.
      CountBodies();
      return error == 0 ? Status::Ok : Status::ReadFailed;
    });
  }
}

}  // namespace
