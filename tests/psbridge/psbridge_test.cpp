/*
 * Tests the bridge that brings the bodies of part documents into the kernel. The helpers build
 * transmit data in memory, pack it into documents as the two formats store it, and the tests then
 * count the bodies received or ask for the reason of a failure. The kernel session is shared by
 * the whole process, so the fixture clears its parts before each test and checks afterwards that
 * ordinary files can still be received.
 */
#include "psbridge/psbridge.h"

#include <cstdlib>

#include "kits/documents/writers.h"
#include "kits/transmit/TransmitBodies.h"
#include "support/check.h"
#include "support/files.h"

namespace {

constexpr Vec3 kCorner{0.01, 0.02, 0.03};

// A partition of boxes, as the kernel writes it.
std::string PartitionOf(int boxes, bool withHeader = false) {
  TransmitWriter data;
  std::vector<int> bodies;
  // The boxes all lie in the same place, as only their number matters. None at all gives a valid,
  // empty partition.
  for (int i = 0; i < boxes; ++i) bodies.push_back(transmit_AddBox(data, {}, kCorner));
  const int root = transmit_AddPartition(data, bodies);
  return data.Write({.form = TransmitForm::BigEndian, .root = root, .withHeader = withHeader});
}

std::string BodyAlone() {
  TransmitWriter data;
  const int body = transmit_AddBox(data, {}, kCorner);
  return data.Write({.form = TransmitForm::BigEndian, .root = body});
}

// Tells only of the latest error, so it must be called before another call fails.
std::string Reason() {
  PkError error{};
  PK_ERROR_ask_last(&error);
  return error.reason;
}

int CountParts() {
  std::int32_t count = 0;
  KernelTag *parts = nullptr;
  EXPECT_EQ(PK_SESSION_ask_parts(&count, &parts), 0);
  PK_MEMORY_free(parts);
  return count;
}

class Bridge : public testing::Test {
 protected:
  Bridge() {
    // Being static, this runs once for the process; later tests only check its result again.
    static const int started = PSIFInitFrustrum("P_SCHEMA=/no/schema", "");
    EXPECT_EQ(started, 0);
    // The counts in the tests are absolute, so parts left by an earlier test must go, including
    // the body that the destructor receives.
    PSIFDeleteParts(&count, &parts);
  }
  // The kernel has its own callbacks back.
  ~Bridge() override {
    WriteTempFile("plain.x_b", BodyAlone());
    const PkPartReceiveOptions options{.form = kPkBinary};
    // Receiving an ordinary file shows it.
    EXPECT_EQ(PK_PART_receive(TempPath("plain").c_str(), &options, &count, &parts), 0);
    PK_MEMORY_free(parts);
  }

  std::int32_t count = 0;
  KernelTag *parts = nullptr;
};

TEST_F(Bridge, ReadsParDocuments) {
  // The same stream with and without a header in its data, then a single body under the other
  // extension.
  const std::vector<NamedData> documents[] = {{{"PARASOLID/STREAM0.P_B", PartitionOf(2, true)}},
                                              {{"PARASOLID/STREAM0.P_B", PartitionOf(2)}},
                                              {{"PARASOLID/STREAM0.X_B", BodyAlone()}}};
  int expected = 0;
  for (const std::vector<NamedData> &streams : documents) {
    const std::string path = WriteTempFile("a.par", CompoundWriter().File(streams));
    KernelTag partition = 0;
    ASSERT_EQ(SE_ReadBodyFromDocument(path.c_str(), &partition), 0);
    ASSERT_EQ(PK_PARTITION_ask_bodies(partition, &count, &parts), 0);
    PK_MEMORY_free(parts);
    EXPECT_EQ(count, streams[0].path.ends_with("X_B") ? 1 : 2);
    // Nothing is deleted between documents, so the total goes 2, 4, 5.
    EXPECT_EQ(CountParts(), expected += count);
  }
  // The partition need not be asked for. The path still holds the last document, which adds one
  // more body to the 5.
  EXPECT_EQ(SE_ReadBodyFromDocument(TempPath("a.par").c_str(), nullptr), 0);
  PSIFDeleteParts(&count, &parts);
  EXPECT_EQ(count, expected + 1);
  // The first call reports how many parts it deleted; a second one finds none.
  PSIFDeleteParts(&count, &parts);
  EXPECT_EQ(count, 0);
}

TEST_F(Bridge, SaysWhyAParDocumentFails) {
  // Three different faults: a sound container without a known stream, a file that is no container,
  // and the right stream with useless content.
  const std::string empty = WriteTempFile("empty.par", CompoundWriter().File({{"Other", "x"}}));
  const std::string damaged = WriteTempFile("damaged.par", "no document");
  const std::string noise = WriteTempFile("noise.par", CompoundWriter().File({{"PARASOLID/STREAM0.P_B", "noise"}}));
  EXPECT_NE(SE_ReadBodyFromDocument(empty.c_str(), nullptr), 0);
  EXPECT_EQ(Reason(), "The file holds no body.");
  for (const std::string &path : {damaged, noise}) {
    EXPECT_NE(SE_ReadBodyFromDocument(path.c_str(), nullptr), 0);
    EXPECT_EQ(Reason(), "The file is damaged.");
  }
  EXPECT_NE(SE_ReadBodyFromDocument(TempPath("missing.par").c_str(), nullptr), 0);
  EXPECT_EQ(Reason(), "The file can't be opened.");
}

TEST_F(Bridge, LetsTheKernelReceiveDocumentsByTheirPath) {
  const std::string par = WriteTempFile("a.par", CompoundWriter().File({{"PARASOLID/STREAM0.P_B", PartitionOf(1)}}));
  const std::string sldprt =
      WriteTempFile("a.sldprt", PackedFileOf({{"Contents/Config-0-Partition", Wrapped(PartitionOf(1))}}));
  PkFrustrum usual{}, document{};
  PK_SESSION_ask_frustrum(&usual);
  for (const auto &[path, setUp] : {std::pair(par, &SE_setup_frustrum), std::pair(sldprt, &SW_setup_frustrum)}) {
    // The document callbacks are set up from the usual ones, which are kept aside and registered
    // again after the loop.
    setUp(&usual, &document);
    PK_SESSION_register_frustrum(&document);
    KernelTag partition = 0;
    EXPECT_EQ(PK_PARTITION_receive(path.c_str(), nullptr, &partition), 0) << Reason();
  }
  PK_SESSION_register_frustrum(&usual);
  EXPECT_EQ(CountParts(), 2);
}

// Gives the number of bodies, or the error with its sign turned: the 50 expected below is error
// -50, and -1 is error 1.
int BodiesOfSldprt(const std::string &bytes) {
  std::int32_t count = -1;
  KernelTag *bodies = nullptr;
  const PkPartReceiveOptions options{.form = kPkBinary};
  const int error = SW_ReadBodyFromDocument(WriteTempFile("a.sldprt", bytes).c_str(), &options, &count, &bodies);
  for (int i = 0; i < count; ++i) {
    std::int32_t kind = 0;
    EXPECT_EQ(PK_ENTITY_ask_class(bodies[i], &kind), 0);
    EXPECT_EQ(kind, kPkBodyClass);
  }
  // This array comes from the C heap, unlike those of the kernel, which go back through
  // PK_MEMORY_free().
  std::free(bodies);
  return error == 0 ? count : -error;
}

TEST_F(Bridge, ReadsSldprtDocuments) {
  const NamedData localBodies{"Config-0-FeatureBodies/LocalBodies", Wrapped(BodyAlone()) + Wrapped(BodyAlone())};
  // In the old layout four bytes stand before the compressed data.
  const NamedData old{"Contents/Config-0-Body", "1234" + Imploder()(BodyAlone())};
  // A partition with bodies wins, so the two local bodies don't add to its 3. Only when it is
  // empty do they count, and an empty one alone is no error.
  EXPECT_EQ(BodiesOfSldprt(PackedFileOf({{"Contents/Config-0-Partition", Wrapped(PartitionOf(3))}, localBodies})), 3);
  EXPECT_EQ(BodiesOfSldprt(PackedFileOf({{"Contents/Config-0-Partition", Wrapped(PartitionOf(0))}, localBodies})), 2);
  EXPECT_EQ(BodiesOfSldprt(PackedFileOf({{"Contents/Config-0-Partition", Wrapped(PartitionOf(0))}})), 0);
  EXPECT_EQ(BodiesOfSldprt(CompoundWriter().File({old})), 1);
  // Local bodies without any partition are not accepted.
  EXPECT_EQ(BodiesOfSldprt(PackedFileOf({localBodies})), 50);
  EXPECT_EQ(Reason(), "The file holds no body.");
  // With an empty partition the local bodies are read, so here their being cut short is noticed.
  EXPECT_EQ(BodiesOfSldprt(PackedFileOf({{"Contents/Config-0-Partition", Wrapped(PartitionOf(0))},
                                         {localBodies.path, localBodies.data.substr(0, 100)}})),
            50);
  EXPECT_EQ(Reason(), "The file is damaged.");
  EXPECT_EQ(BodiesOfSldprt("no document"), -1);
}

}  // namespace
