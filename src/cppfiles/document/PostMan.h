// CPostMan: the post run, which turns the toolpaths of operations into the program for one machine, and the outside
// programs that then take it. Which post, and where the program goes, stands in the settings.
//
// After a failure the output holds the program that it held before, and no operation is stamped. Failures are reported.
#pragma once

#include <list>

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/host/remarks.h"
#include "cppfiles/document/PostJob.h"
#include "ppg/ppg.h"

class CLumDoc;

// The two posts that need no definition.
inline constexpr std::string_view kAptPost = "APT CLS", kDesktopMillPost = "SELVANE TREVO-GL";

// What the name of a program ends with when the settings have no extension.
inline constexpr char kClExtension[] = ".cls", kMachineExtension[] = ".nc";

// By default the request is that of a batch.
struct PostRequest {
  // Whether there is a user. Then what speaks against posting (PostChecks.h) is a question, and remarks and the program
  // are shown afterwards. In a batch the remarks are left to the caller.
  bool attended = false;
  // The sheet "Select Post-Processor", which changes the settings; Aborted when it is cancelled. May be empty.
  std::function<Status()> selectPost;
  // Whether RunPost waits for QXPostC. If not, it returns once QXPostC has started, and PollJobs sees to the rest.
  bool wait = true;
  // Whether the program keeps the name that the settings have. If not, it is named after the part, and after its first
  // operation, too, when it doesn't hold all of them. But the sheet, if it is shown, begins with the name that these
  // operations had last.
  bool keepName = false;
};

enum class OutsideProgram { DncSender, GCodeEditor, Verification, MachineConfig };

class CPostMan {
 public:
  CPostMan(CLumDoc &document, std::string installedPosts) : doc(document), usualFolder(std::move(installedPosts)) {}

  // The folder of the post definitions: that of the settings, or the installation's.
  std::string GetPostFolder() const;
  // The shipped post for mills in the part's unit.
  std::string GetUsualPost() const;
  // The post of the settings, or the usual one until the user has chosen one.
  std::string GetPost() const;
  // The two built-in posts, then the titles of the definitions in that folder, sorted.
  std::vector<std::string> BuildPostList() const;
  std::string GetOutputPath() const;
  // The path of the program to which this post last took these operations; empty when there is none. If its folder is
  // gone, the path is in the present output folder.
  std::string LastPathFor(const std::string &post, const OperationSelection &operations) const;
  bool withListing = false;

  // Posts the operations. NoToolpath when none has a toolpath with a motion, or an objection stands; Aborted when the
  // user cancels the sheet or the wait, or keeps a program that would be replaced.
  Status RunPost(const OperationSelection &operations, const PostRequest &request);

  // Whether there are runs that nobody waits for. While there are, the program calls PollJobs from time to time.
  bool HasJobs() const { return !jobs.empty(); }
  void PollJobs();
  // Waits for the runs that were submitted, and stops those that were cancelled.
  void EndJobs();

  // Outside programs (Registry.h). None is waited for.

  // The path of an outside program; empty unless it is installed. Each is looked for once.
  const std::string &FindProgram(OutsideProgram program) const;
  // Shows a program with the viewer of the settings, else the G-code editor, else the desktop's own program for text.
  Status ShowOutput(const std::string &path) const;
  Status SendToDnc() const;
  // Hands the CL text to the verification program.
  Status PostToMcu(const OperationSelection &operations);
  Status StartPostGenerator() const;
  Status StartMachineConfiguration() const;

 private:
  struct Job {
    Job(std::string output, std::vector<ObjectId> posted, std::vector<Remark> found, bool isAttended)
        : run(std::move(output)), operations(std::move(posted)), remarks(std::move(found)), attended(isAttended) {}

    PostJob run;
    std::vector<ObjectId> operations;  // by their births: some may be gone when it ends
    PostedPrograms::Change change;
    std::vector<Remark> remarks;
    bool attended;
    bool cancelled = false;
  };

  std::string DefinitionPath() const;
  std::vector<std::string> CommandToShow(const std::string &path) const;
  bool IsWholeJob(const OperationSelection &operations) const;
  std::string NameAfterPart(const OperationSelection &operations) const;
  std::string ProposeName(const OperationSelection &operations) const;
  bool MayReplace(const std::string &path, const OperationSelection &operations) const;
  Status ChooseOutput(const OperationSelection &operations, const PostRequest &request);
  Status CheckPaths() const;
  Status WriteCl(const std::string &path, const OperationSelection &operations, bool withToolComment = false);
  Status WriteDesktopMill(const std::string &path, const OperationSelection &operations) const;
  Status RunDefinition(const OperationSelection &operations, const PostRequest &request);
  // The definition of the post. Null for a built-in post, or when it can't be read.
  Owned<PostDefinition> ReadDefinition() const;
  std::vector<Remark> FindRemarks(const OperationSelection &operations) const;
  PostedPrograms::Change NoteProgram(const std::string &path, const OperationSelection &operations);
  Status Finish(Job &job);
  void Stamp(const std::string &path, const std::vector<ObjectId> &births);

  CLumDoc &doc;
  std::string usualFolder;
  std::list<Job> jobs;
  mutable std::map<OutsideProgram, std::string> programs;
};
