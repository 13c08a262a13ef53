// `quarrix -i`, as a process without a display, in a world that is not kind to it.
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <filesystem>

#include "CmdTargets/part/JobAsPart.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/files/ChildProcess.h"
#include "cfiles/strategies/judge/Cutting.h"
#include "cfiles/strategies/judge/Shape.h"
#include "cppfiles/document/Desk.h"
#include "support/check.h"
#include "support/files.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr const char *kPost = "PostAll := YES\nPostOutputFile := old\n";
constexpr const char *kSave = "SaveFileName := out/old.qxp\n";

// Each test starts with a saved sample part and two files in out that hold just "old". kPost and
// kSave aim at these two, so a run that fails or is killed shows whether it harmed an existing
// result.
class Quarrix : public testing::Test {
 protected:
  Quarrix() {
    fs::create_directory(TempPath("out"));
    FillSamplePart(part);
    SavePart();
    WriteTempFile("out/old.nc", "old");
    WriteTempFile("out/old.qxp", "old");
  }

  // The program reads the part from disk, so a test that changes part has to call this again
  // before it runs a batch.
  void SavePart(std::string_view name = "part.qxp") { ASSERT_OK(CFileMan(part).WritePart(TempPath(name))); }

  // The first of two equal keys counts.
  static std::string Job(const std::string &keys, std::string_view name = "job.txt") {
    // The given keys stand before the usual ones and so win over them: with "OutputFolder :=
    // /proc" in keys, the later "out" has no effect.
    return WriteTempFile(
        name,
        "[First]\n" + keys + "[Job]\nPartFileName := part.qxp\nPostProcessor := IsoMill-mm\nOutputFolder := out\n");
  }

  // `before` are lines for the shell that becomes the program.
  std::vector<std::string> Command(const std::string &job, const std::string &before = "") const {
    // sh -c takes the first argument after the script as $0, here the program, and the next as $1,
    // the job. exec keeps the process id, so a signal to the child hits the program itself, and
    // limits set in `before` carry over. Errors are joined to the normal output, where the tests
    // look for them.
    return {"env",
            "-u",
            "DISPLAY",
            "-u",
            "WAYLAND_DISPLAY",
            "-u",
            "QT_QPA_PLATFORM",
            "XDG_CONFIG_HOME=" + TempPath("config"),
            "TMPDIR=" + TempPath(""),
            "sh",
            "-c",
            before + "\nexec \"$0\" -i \"$1\" 2>&1",
            program,
            job};
  }

  // From now on a copy of the program runs, beside which this script stands for QXPostC.
  void ReplacePostProcessor(const std::string &script) {
    fs::create_directory(TempPath("bin"));
    for (const char *folder : {"data", "Schema"}) fs::create_directory_symlink(SourcePath(folder), TempPath(folder));
    fs::copy_file(program, TempPath("bin/quarrix"));
    // Command reads this member, so the replacement must come before the call that builds the
    // command.
    program = TempPath("bin/quarrix");
    fs::permissions(WriteTempFile("bin/QXPostC", "#!/bin/sh\n" + script), fs::perms::owner_all);
  }

  // The listing of out must match exactly: a temporary file left beside the old ones is a failure
  // too, even if both still hold their old bytes.
  void ExpectFailure(const std::vector<std::string> &command, const char *why) {
    const Outcome outcome = RunProgram(command);
    EXPECT_EQ(outcome.exitCode, 1) << outcome.out;
    EXPECT_THAT(outcome.out, HasSubstr(why));
    EXPECT_THAT(FilesIn(TempPath("out")), ElementsAre("old.nc", "old.qxp"));
    ExpectOldFiles();
  }

  static void ExpectOldFiles() {
    EXPECT_EQ(ReadFile(TempPath("out/old.nc")), "old");
    EXPECT_EQ(ReadFile(TempPath("out/old.qxp")), "old");
  }

  PartModel part;
  std::string program = ProgramPath("quarrix");
};

TEST_F(Quarrix, MillsTheExampleAndLeavesThePartUnhurt) {
  const MillJob job = ReadJobFile(SourcePath("examples/mould/job.txt"));
  PartModel mould;
  CopyJobIntoPart(job, mould);
  ASSERT_OK(CFileMan(mould).WritePart(TempPath("mould.qxp")));
  // The batch file is copied to the test's folder, beside the mould.qxp just written, so that its
  // results land there and not among the examples.
  const Outcome outcome =
      RunProgram(Command(WriteTempFile("batch.txt", ReadFile(SourcePath("examples/mould/batch.txt")))));
  ASSERT_EQ(outcome.exitCode, 0) << outcome.out;
  EXPECT_EQ(outcome.out,
            "PartFileName: done\nGenerateAll: done\nPostAll: done: " + TempPath("mould.nc") + "\nSaveToFile: done\n");

  const ShapeSpec spec{.kind = "part", .tolerance = 0.05};
  // The NC text itself is run and turned back into moves, so the checks cover the posted program
  // and not merely the toolpaths in the part.
  const std::vector<Move> moves = MovesOf(RunNc(ReadFile(TempPath("mould.nc")), {}), spec.Sagitta());
  // Lives outside the loop, so that a tool meets the stock as the tools before it left it.
  Needles stock(job.stock->box, 1);
  for (const ToolEntry &tool : job.tools) {
    SCOPED_TRACE(Tool_Record(tool).name);
    // equal_range needs moves sorted by tool number, so the example has to use its tools in rising
    // order.
    const std::span<const Move> own = std::ranges::equal_range(moves, Tool_Record(tool).toolNumber, {}, &Move::tool);
    Measures measures = CutAndMeasure(Cutter(tool), own, spec.tolerance, stock);
    EXPECT_GT(measures["volume"].value, 100);
    EXPECT_LE(measures["rapid"].value, spec.tolerance);
    const Worst gouge = DeepestGouge(ShapeOfPart(spec, *job.part, tool, stock.cells), Cutter(tool), own, stock.cells);
    EXPECT_LE(gouge.depth, spec.tolerance) << gouge.where.x << " " << gouge.where.y << " " << gouge.where.z;
  }
  CLumDoc saved(SetupForTests());
  ASSERT_OK(saved.OpenPath(TempPath("mould.qxp")));
  // The saved part must hold finished toolpaths, with none of its operations marked as outdated.
  for (const Owned<MopRecord> &op : saved.GetOperationRing()) EXPECT_TRUE(op->toolpath && !mop_GetOutdatedParts(*op));
}

TEST_F(Quarrix, RefusesWhatWouldMakeABadProgram) {
  MopRecord &last = *part.GetOperationRing().back();
  Tool_Record(*last.tool).toolNumber = 1;
  SavePart();
  ExpectFailure(Command(Job(kPost)), "the same tool number 1");
  // The double tool number is still in the part; the message must name the outdated operation all
  // the same.
  part_Outdate(last);
  SavePart();
  ExpectFailure(Command(Job(kPost)), "out of date: Cross");
}

TEST_F(Quarrix, AKilledPostProcessorFailsTheBatch) {
  // The script writes half a file to its third argument and prints a line that counts 0 failures
  // before it kills itself. Neither may be taken for success: the signal decides.
  ReplacePostProcessor("echo half >\"$3\"; echo 0 variables are failed to translate.; kill -KILL $$");
  ExpectFailure(Command(Job(kPost)), "QXPostC was ended by signal 9");
}

TEST_F(Quarrix, EndsOnSigtermWhileThePostProcessorHangs) {
  // $PPID is the batch, which gets SIGTERM while its child hangs; exec turns the script itself
  // into the sleeper. The batch must still end by itself with exit code 1 and leave both old
  // files, though saving was also asked for.
  ReplacePostProcessor("echo half >\"$3\"; kill -TERM $PPID; exec sleep 600");
  ExpectFailure(Command(Job(std::string(kPost) + kSave)), "PostAll: failed");
}

TEST_F(Quarrix, AFullDiskLeavesTheOldFiles) {
  // The limit on file size stands in for a full disk. A write beyond it raises SIGXFSZ, which by
  // default ends a process, so exit code 1 with a message needs a program that outlives the
  // signal.
  ExpectFailure(Command(Job(kSave), "ulimit -f 1"), "SaveToFile: failed");
  ExpectFailure(Command(Job(kPost), "ulimit -f 1"), "PostAll: failed");
}

// In a folder of the kernel's, where not even root can write.
TEST_F(Quarrix, SaysWhenAFolderCannotBeWritten) {
  ExpectFailure(Command(Job("SaveFileName := /proc/old.qxp\n")), "SaveToFile: failed");
  ExpectFailure(Command(Job(std::string(kPost) + "OutputFolder := /proc\n")), "PostAll: failed");
}

// Reading must succeed and also lose nothing, as a part can be read with losses.
bool IsWholePart(const std::string &bytes) {
  InputFile file(bytes);
  PartFileContents contents;
  return partfile_ReadPart(file, kWholePart, {}, contents) == Status::Ok && contents.lost == 0;
}

TEST_F(Quarrix, SigkillWhileSavingOrPostingLeavesWholeFiles) {
  std::vector<Vec3> points;
  // A long path makes the files take longer to write, so that the kill can hit the middle. i / 200
  // is a whole-number division: i = 401 gives x 0.5, y 0.6 and z 17.
  for (int i = 0; i < 40'000; ++i) points.push_back({i % 200 * 0.5, i / 200 * 0.3, 15.0 + i % 3});
  OperationRing more;
  ring_Append(more, CutThrough("Long", part.currentTool, points));
  part.AppendOperations(std::move(more));
  SavePart();
  for (const auto &[keys, file, end] :
       {std::tuple(kSave, "out/old.qxp", ""), std::tuple(kPost, "out/old.nc", "%\r\n")}) {
    // Counted anew for each round, since the killed save may have left a temporary file behind.
    // keys == kPost compares pointers, which works because the tuple carries the very same one.
    const std::size_t before = FilesIn(TempPath("out")).size();
    const auto isWriting = [&] { return FilesIn(TempPath("out")).size() > before + (keys == kPost ? 2 : 0); };
    ChildProcess batch;
    ASSERT_OK(batch.Start(Command(Job(keys))));
    while (!isWriting() && !batch.HasClosedOutput()) usleep(100);
    batch.Kill();
    // On a busy machine it may have finished first.
    const std::string left = ReadFile(TempPath(file));
    // Both outcomes are fine, the old file or a whole new one, but nothing between. A posted
    // program is judged by its last line, a part by reading it.
    EXPECT_TRUE(left == "old" || (left.ends_with(end) && (keys == kPost || IsWholePart(left)))) << file;
  }
}

TEST_F(Quarrix, EightBatchesShareOneFolder) {
  constexpr int kBatches = 8;
  std::vector<std::string> jobs;
  for (int i = 0; i < kBatches; ++i) {
    const std::string name = "job" + std::to_string(i);
    // Gives each batch a feed of its own: job 3 must post 103, so a program that ended up under
    // another batch's name is noticed.
    part.GetOperationRing().front()->feeds->cutFeed = 100 + i;
    SavePart(name + ".qxp");
    jobs.push_back(
        Job("PartFileName := " + name + ".qxp\nPostAll := YES\nPostOutputFile := " + name + "\n", name + ".txt"));
  }
  ChildProcess batches[kBatches];
  // Starts them all before waiting for the first, so that they run side by side.
  for (int i = 0; i < kBatches; ++i) ASSERT_OK(batches[i].Start(Command(jobs[i])));
  for (int i = 0; i < kBatches; ++i) {
    int exitCode = -1;
    ASSERT_OK(batches[i].Wait(exitCode));
    ASSERT_EQ(exitCode, 0);
    const std::vector<Motion> motions = RunNc(ReadFile(TempPath("out/job" + std::to_string(i) + ".nc")), {});
    EXPECT_TRUE(std::ranges::any_of(motions, [&](const Motion &motion) { return motion.state.feed == 100 + i; })) << i;
  }
  // Eight programs and the two old files make 10; one temporary file left over would make 11.
  EXPECT_EQ(FilesIn(TempPath("out")).size(), kBatches + 2);
}

// Waits until somebody listens; gives the answer.
std::int32_t Ask(const std::string &socketPath, std::int32_t kind, const std::string &text) {
  sockaddr_un address{AF_UNIX, {}};
  socketPath.copy(address.sun_path, sizeof address.sun_path - 1);
  const int channel = socket(AF_UNIX, SOCK_STREAM, 0);
  // 6000 tries, 20 ms apart, allow about two minutes for a window to come up. If none does, the
  // send below fails and the answer stays -1.
  for (int tries = 0; tries < 6000 && connect(channel, reinterpret_cast<sockaddr *>(&address), sizeof address) != 0;
       ++tries)
    usleep(20'000);
  // The request is two 32-bit numbers in the machine's own byte order, the kind and the length of
  // the text, followed by the text.
  const std::int32_t head[] = {kind, static_cast<std::int32_t>(text.size())};
  const std::string request = std::string(reinterpret_cast<const char *>(head), sizeof head) + text;
  std::int32_t answer = -1;
  if (send(channel, request.data(), request.size(), MSG_NOSIGNAL) > 0)
    recv(channel, &answer, sizeof answer, MSG_WAITALL);
  close(channel);
  return answer;
}

TEST_F(Quarrix, TheWindowTakesJobsAndClearsUpAfterAKilledOne) {
  const std::string user = TempPath("quarrix-" + std::to_string(getuid()) + "/"), socket = user + "quarrix.sock";
  const std::vector<std::string> command{"env", "QT_QPA_PLATFORM=offscreen", "XDG_CONFIG_HOME=" + TempPath("config"),
                                         "TMPDIR=" + TempPath(""), program};
  ChildProcess window;
  ASSERT_OK(window.Start(command));
  EXPECT_EQ(Ask(socket, 7, "-i job.txt"), 2);
  // The answer comes after the job is done, not when it is taken in: the posted file is read
  // straight away.
  EXPECT_EQ(Ask(socket, 1024, "-i " + Job(kPost)), 0);
  EXPECT_THAT(ReadFile(TempPath("out/old.nc")), HasSubstr("M30"));
  // Taken before the second start, after which window stands for another process with another id.
  const std::string folder = std::to_string(window.ProcessId()) + "-";
  EXPECT_THAT(FilesIn(user), testing::Contains(testing::StartsWith(folder)));

  ASSERT_OK(window.Start(command));
  // The answer proves that the second window is up, so the listing that follows sees the folder
  // after its clearing.
  EXPECT_EQ(Ask(socket, 1024, "something else"), 2);
  EXPECT_THAT(FilesIn(user), testing::Not(testing::Contains(testing::StartsWith(folder))));
}

}  // namespace
