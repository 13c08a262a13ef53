// The converters as the main program starts them.
#include <filesystem>

#include "Interfaces/ConverterInterface.h"
#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "cfiles/mesh/facts.h"
#include "converters/a3dsfiles.h"
#include "kits/documents/writers.h"
#include "kits/transmit/TransmitBodies.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// The box is 0.01 by 0.02 by 0.03 in the partition and 10 by 20 by 30 after a metric conversion,
// hence 6000.
constexpr double kVolume = 10 * 20 * 30;

// The triangle lies at height 0.1, well above the box that ends at 0.03, so a sheet that slipped
// into the result would show in the bounding box.
int AddSheet(TransmitWriter &data) {
  return transmit_AddTriangle(data, {{{0, 0, 0.1}, {0.05, 0, 0.1}, {0, 0.05, 0.1}}});
}

std::string PartitionOf(TransmitWriter &data, const std::vector<int> &bodies) {
  return data.Write({.form = TransmitForm::BigEndian, .root = transmit_AddPartition(data, bodies)});
}

std::string BoxPartition(int sheets = 0) {
  TransmitWriter data;
  std::vector<int> bodies{transmit_AddBox(data, {}, {0.01, 0.02, 0.03})};
  while (sheets-- > 0) bodies.push_back(AddSheet(data));
  return PartitionOf(data, bodies);
}

std::string Sldprt(const std::string &partition) {
  return PackedFileOf({{"Contents/Config-0-Partition", Wrapped(partition)}});
}

struct Converted : ConvertedPart {
  Status status = Status::Ok;
  double volume = 0;
};

// The name's ending picks the program, and anything but sldprt goes to alibconv. Without geometry
// the volume stays 0, so a failed conversion can't pass a volume check.
Converted Convert(const std::string &name, const std::string &bytes, bool metric = true) {
  const char *program = name.ends_with("sldprt") ? "swconv" : "alibconv";
  Converted converted;
  converted.status = ConverterInterface_ReadFile(program, WriteTempFile(name, bytes), metric, 0.01, converted);
  if (converted.geom) converted.volume = FactsOf(*converted.geom).volume;
  return converted;
}

// Beside the lock, the process's own temporary folder is empty, and there is no other one.
void ExpectNothingLeft() {
  std::string own, user;
  ASSERT_OK(tempdir_ProcessFolder(own));
  ASSERT_OK(tempdir_UserFolder(user));
  int files = 0;
  // The comparison adds 1 for each entry that isn't the lock.
  for (const auto &entry : std::filesystem::directory_iterator(own)) files += entry.path().filename() != "lock";
  EXPECT_EQ(files, 0);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(user), {}), 1);
}

class Converters : public testing::Test {
 protected:
  Converters() {
    std::filesystem::create_directory(TempPath("tmp"));
    // Points the temporary folders into the test's own one, so that the count of entries there
    // isn't upset by other processes.
    setenv("TMPDIR", TempPath("tmp").c_str(), 1);
  }
  ~Converters() override {
    // Runs after the body of each test, failed and cancelled conversions included, and before
    // TMPDIR is taken away, while the folders can still be looked up under it.
    ExpectNothingLeft();
    unsetenv("TMPDIR");
  }
};

TEST_F(Converters, GiveMeshesInTheWantedUnit) {
  // The space and the non-ASCII letter check that a path reaches the converter in one piece.
  const std::string documents[][2] = {{"ä b.sldprt", Sldprt(BoxPartition())},
                                      {"ä b.a3mod", A3dsWriter().File({{BoxPartition()}})}};
  for (const auto &[name, bytes] : documents) {
    SCOPED_TRACE(name);
    const Converted metric = Convert(name, bytes), inch = Convert(name, bytes, false);
    EXPECT_OK(metric.status);
    EXPECT_NEAR(metric.volume, kVolume, 1e-3);
    // One inch is 25.4 mm, so 6000 is divided by about 16387 and gives about 0.366; the tolerance
    // is smaller to match.
    EXPECT_NEAR(inch.volume, kVolume / (25.4 * 25.4 * 25.4), 1e-6);
  }
}

TEST_F(Converters, LeaveOutTheSheetsBesideASolid) {
  const std::string both = BoxPartition(2);
  for (const Converted &part : {Convert("a.sldprt", Sldprt(both)), Convert("a.a3mod", A3dsWriter().File({{both}}))}) {
    EXPECT_OK(part.status);
    EXPECT_EQ(part.sheetsLeftOut, 2);
    // The box ends at 30; a sheet left in would raise this to 100.
    EXPECT_NEAR(part.geom->box.max.z, 30, 1e-6);
  }
  TransmitWriter data;
  // Without a solid beside it the sheet is the part itself: it is kept and not counted as left
  // out.
  const Converted alone = Convert("a.sldprt", Sldprt(PartitionOf(data, {AddSheet(data)})));
  EXPECT_EQ(alone.sheetsLeftOut, 0);
  EXPECT_EQ(geom_CountMeshes(*alone.geom), 1);
}

TEST_F(Converters, SayWhyTheyFail) {
  TransmitWriter empty;
  // A well-formed partition without bodies, to tell an empty file from a damaged one.
  const std::string nothing = empty.Write({.form = TransmitForm::BigEndian, .root = transmit_AddPartition(empty, {})});
  // The partition is readable but empty, while the local bodies are cut off after 30 bytes. The
  // damage has to be reported, not the lack of a body.
  const std::string brokenBody = PackedFileOf({{"Contents/Config-0-Partition", Wrapped(nothing)},
                                               {"Config-0-FeatureBodies/LocalBodies", Wrapped("PS").substr(0, 30)}});
  const std::string cases[][3] = {{"a.sldprt", "no document", "The file is damaged."},
                                  {"a.sldprt", PackedFileOf({{"a", "b"}}), "The file holds no body."},
                                  {"a.sldprt", Sldprt(nothing), "The file holds no body."},
                                  {"a.sldprt", Sldprt("noise"), "The file is damaged."},
                                  {"a.sldprt", brokenBody, "The file is damaged."},
                                  {"a.a3mod", "no document", "The file is damaged."},
                                  {"a.a3mod", A3dsWriter().File({}), "The file holds no body."},
                                  {"a.a3mod", A3dsWriter().File({{"noise"}}), "The file is damaged."}};
  for (const auto &[name, bytes, reason] : cases) {
    const Converted converted = Convert(name, bytes);
    EXPECT_EQ(converted.status, Status::TranslationFailed);
    EXPECT_EQ(converted.reason, reason) << name;
  }
  ConvertedPart part;
  EXPECT_EQ(ConverterInterface_ReadFile("otherconv", TempPath("a.sldprt"), true, 0.01, part),
            Status::TranslationFailed);
  EXPECT_EQ(part.reason, "The program otherconv is missing.");
}

// Its archive must not stand for the part of this one.
TEST_F(Converters, LeaveAnEarlierRunAlone) {
  std::string folder;
  ASSERT_OK(tempdir_ProcessFolder(folder));
  // The converter is run directly, so nobody collects its archive and it stays in the process
  // folder. Convert must fail despite it, and as the fixture's destructor wants the folder empty,
  // the archive must also be gone by then.
  const std::string archive = folder + "swconvTemp.qxp", document = WriteTempFile("old.sldprt", Sldprt(BoxPartition()));
  ASSERT_EQ(RunProgram({ProgramPath("swconv"), document, "1", "0.01", archive}).exitCode, 0);
  EXPECT_EQ(Convert("new.sldprt", "no document").status, Status::TranslationFailed);
}

TEST_F(Converters, StopOnCancel) {
  // The abort is requested from the message pump, so it arrives from within Convert. It must come
  // back as Aborted, apart from the failures that carry a reason.
  host_Table().pumpMessages = appsup_RequestAbort;
  const Abortable busy;
  EXPECT_EQ(Convert("a.sldprt", Sldprt(BoxPartition())).status, Status::Aborted);
  EXPECT_EQ(Convert("a.a3mod", A3dsWriter().File({{BoxPartition()}})).status, Status::Aborted);
}

TEST_F(Converters, EndWithOneWithoutAResult) {
  const std::string document = WriteTempFile("a.sldprt", Sldprt(BoxPartition()));
  for (const char *program : {"swconv", "alibconv"}) {
    const Outcome outcome = RunProgram({ProgramPath(program)});
    EXPECT_EQ(outcome.exitCode, 1);
    EXPECT_TRUE(outcome.err.starts_with("usage: ")) << outcome.err;
  }
  // The folder of this archive doesn't exist, so the converter can't write its result and must say
  // so by its exit code.
  const std::string archive = TempPath("missing/a.qxp");
  EXPECT_EQ(RunProgram({ProgramPath("swconv"), document, "1", "0.01", archive}).exitCode, 1);
  EXPECT_FALSE(std::filesystem::exists(archive));
  const std::string before = ReadFile(document);
  // The document is named as its own result. The converter must refuse, and the bytes read
  // beforehand show that it didn't write first.
  EXPECT_EQ(RunProgram({ProgramPath("swconv"), document, "1", "0.01", document}).exitCode, 1);
  EXPECT_EQ(ReadFile(document), before);
}

}  // namespace
