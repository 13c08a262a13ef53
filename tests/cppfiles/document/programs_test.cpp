// Which programs posting may replace: random days of posting, editing, saving and moving files, against the books that
// a careful machinist would keep.
#include <filesystem>
#include <ranges>
#include <regex>
#include <set>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/host/host.h"
#include "cfiles/mesh/shapes.h"
#include "cppfiles/document/Desk.h"
#include "support/check.h"
#include "support/files.h"

namespace {

namespace fs = std::filesystem;

using Numbers = std::set<int>;  // of operations, which are named by them
using Programs = std::map<std::string, Numbers>;

// Operation 7 cuts at X = 1007. The pattern in NumbersIn takes four digits that begin with 1, so
// one day has room for 999 operations.
constexpr int kMark = 1000;  // each operation cuts at X = kMark + its number

// Reads back from the posted text which operations went into it. "GOTO/1007." and, for the mill,
// "Z100700," both give 1007 and so operation 7; being a set, the result counts an operation once
// however many moves it has.
Numbers NumbersIn(const std::string &program) {
  const std::string text = ReadFile(program);
  const std::regex place("(?:GOTO/|Z)(1[0-9]{3})(?:[.]|00,)");  // the mill counts in steps of 0.01
  Numbers found;
  for (std::sregex_iterator move(text.begin(), text.end(), place), end; move != end; ++move) {
    found.insert(std::stoi((*move)[1]) - kMark);
  }
  return found;
}

// Takes the ring as well as a selection. Names must be plain numbers, as AddOperation gives them,
// or std::stoi throws.
Numbers NumbersOf(const auto &operations) {
  Numbers numbers;
  for (const auto &op : operations) numbers.insert(std::stoi(op->name));
  return numbers;
}

// Of one part file.
struct Books {
  Programs written;                                      // by it, and what each holds
  // The save number is part of the key so that a file written over by another part doesn't hand
  // its programs to whoever saves there next.
  std::map<std::pair<std::string, int>, Programs> away;  // by part files that it was before, and their saves
  std::vector<std::string> wholeJobs;                    // programs that all operations went to, the last one last
  std::map<std::string, std::string> posts;              // that wrote them
  std::string home;                                      // where it was saved last
  int save = 0;                                          // a number of its own

  // A copy owns no program, so the first post over an existing one asks. The names in wholeJobs
  // stay, as NameForAll may still propose the last of them.
  void BeginCopy() {
    written.clear();
    away.clear();
  }
  // A program belongs to whoever wrote it last, so the claims put away under other part files are
  // struck out; otherwise a return to such a file would bring back a claim to contents that are
  // gone. A post of some operations only leaves wholeJobs as it is.
  void Note(const std::string &program, const std::string &post, const Numbers &posted, bool isWhole) {
    for (auto &[partFile, programs] : away) programs.erase(program);
    written[program] = posted;
    posts[program] = post;
    if (!isWhole) return;
    std::erase(wholeJobs, program);
    wholeJobs.push_back(program);
  }
  // A file keeps only the posts of its own programs.
  void Reopen() {
    std::erase_if(posts, [&](const auto &program) { return !written.contains(program.first); });
  }
  // Looks from the latest whole job backwards, first among those of the same post, then among all.
  // With O1 by one post and O2 by another after it, the first post gets O1 again, and a post
  // without a program of its own gets O2. Programs no longer in written don't count.
  std::string NameForAll(const std::string &title, const std::string &post) const {
    for (const bool isOfPost : {true, false}) {
      for (const std::string &program : wholeJobs | std::views::reverse) {
        const bool counts = !isOfPost || (posts.contains(program) && posts.at(program) == post);
        if (counts && written.contains(program)) return fs::path(program).stem();
      }
    }
    const std::string last = wholeJobs.empty() ? "" : fs::path(wholeJobs.back()).stem().string();
    return last.starts_with("O") ? last : title;  // the others were typed by nobody
  }
};

struct Day {
  // The document and its books change side by side. For each part file on disk, files keeps the
  // books as they stood when it was saved, and story collects the events for the message of a
  // failure.
  Random &random;
  CLumDoc doc{SetupForTests()};
  Books books;
  std::map<std::string, Books> files;
  std::string story;
  Owned<MopRecord> cut;
  // The counter made runs on through new parts, so within a day a number stands for one operation
  // only and an old program can't seem to hold a new one.
  int made = 0, questions = 0, saves = 0;
  bool saysYes = true;

  explicit Day(Random &source) : random(source) {
    doc.settings.postViewer = "true";
    host_Table().showMessage = [this](const UserMessage &message) {
      // Questions about a change elsewhere, and other messages, are answered with Yes and not
      // counted; only those about replacing a program follow saysYes.
      const bool isAboutProgram = message.text.find("was changed elsewhere") == std::string::npos;
      if (!message.text.ends_with("Replace it?") || !isAboutProgram) return Answer::Yes;
      EXPECT_EQ(message.preselected, Preselected::No);
      ++questions;
      return saysYes ? Answer::Yes : Answer::No;
    };
    for (const char *folder : {"left", "right"}) fs::create_directories(TempPath(folder));
    NewPart();
  }
  // The handler holds a pointer to this Day and must not outlive it.
  ~Day() { host_Table().showMessage = Host().showMessage; }

  void AddOperation() {
    const double x = kMark + ++made;
    doc.SetCurrentOperation(nullptr);
    doc.AddOperation(CutThrough(std::to_string(made), doc.tools.head, {{x, 0, 0}, {x, 9, 0}}));
  }
  // The programs on disk and the saved files stay, but the new part has written none of them, so
  // posting over one must ask. The operation that was cut out is dropped, lest it come back into
  // another part.
  void NewPart() {
    cut = nullptr;
    doc.New();
    AddTool("flat:10", doc);
    books = {};
    for (int i = random.Int(1, 3); i > 0; --i) AddOperation();
  }

  // Two names in two folders, so that another path may differ in the folder, in the name or in
  // both; Open treats these cases differently.
  std::string SomePath() {
    const char *paths[] = {"left/a.qxp", "left/b.qxp", "right/a.qxp", "right/b.qxp"};
    return TempPath(paths[random.Int(0, 3)]);
  }
  // Empty while there is none.
  std::string SomeFile() {
    if (files.empty()) return {};
    return std::next(files.begin(), random.Int(0, std::ssize(files) - 1))->first;
  }
  // Needs at least one operation. The events see to that: one is removed only while another
  // remains, and deleting all is followed by adding one.
  MopRecord &SomeOperation() {
    const int count = ring_Count(doc.GetOperationRing());
    return **ring_GetAt(doc.GetOperationRing(), random.Int(0, count - 1));
  }
  OperationSelection SomeOperations() {
    OperationSelection chosen = mop_SelectAll(doc.GetOperationRing());
    if (random.Chance()) return chosen;
    // One operation is spared, so the selection can't become empty.
    const MopRecord *kept = &SomeOperation();
    ring_RemoveIf([&](const MopRecord *op) { return op != kept && random.Chance(); }, chosen);
    return chosen;
  }

  // Without a question only what this part file wrote, when something of it is posted again and nothing that still
  // exists would be missing.
  bool MayReplace(const std::string &program, const Numbers &posted) {
    if (!fs::exists(program)) return true;
    const auto own = books.written.find(program);
    if (own == books.written.end()) return false;
    const Numbers existing = NumbersOf(doc.GetOperationRing());
    const auto isPosted = [&](int number) { return posted.contains(number); };
    const auto isGone = [&](int number) { return !existing.contains(number); };
    // If the program holds 1 and 2, posting only 2 must ask while 1 exists, and needn't once 1 is
    // removed. Posting only 3 must ask even when 1 and 2 are both gone, as nothing of the program
    // is posted again.
    return std::ranges::any_of(own->second, isPosted) &&
           std::ranges::all_of(own->second, [&](int number) { return isPosted(number) || isGone(number); });
  }

  void Post(const std::string &typed) {
    const OperationSelection chosen = SomeOperations();
    const Numbers posted = NumbersOf(chosen);
    const bool isWhole = posted.size() == NumbersOf(doc.GetOperationRing()).size();
    bool mayReplace = true;
    std::string program, before;
    doc.settings.postProcessor = random.Chance() ? kAptPost : kDesktopMillPost;
    // Runs inside RunPost, when the proposed name is already in the settings and the old program
    // is still on disk. What is expected has to be worked out here, since afterwards the file may
    // have been replaced.
    const auto select = [&] {
      const std::string expected = books.NameForAll(doc.GetTitle(), doc.settings.postProcessor);
      EXPECT_TRUE(!isWhole || doc.settings.postOutputFile == expected) << doc.settings.postOutputFile << expected;
      if (!typed.empty()) doc.settings.postOutputFile = typed;
      program = doc.postMan.GetOutputPath();
      mayReplace = MayReplace(program, posted);
      before = fs::exists(program) ? ReadFile(program) : "";
      return Status::Ok;
    };
    questions = 0;
    saysYes = random.Chance();
    const Status status = doc.postMan.RunPost(chosen, {.attended = true, .selectPost = select});
    story += " to " + fs::path(program).filename().string();
    EXPECT_EQ(questions, mayReplace ? 0 : 1);
    // After a No the program keeps its text, and the books aren't touched, for nothing was
    // written.
    if (!mayReplace && !saysYes) {
      EXPECT_EQ(status, Status::Aborted);
      EXPECT_EQ(ReadFile(program), before);
      return;
    }
    EXPECT_OK(status);
    EXPECT_EQ(NumbersIn(program), posted);
    books.Note(program, doc.settings.postProcessor, posted, isWhole);
  }

  void SaveTo(const std::string &path) {
    const auto placeOf = [&](const std::string &file) {
      return std::pair(file, files.contains(file) ? files.at(file).save : 0);
    };
    // Under another path the part leaves its programs with the old file and takes up those it once
    // left with the new one. From a to b and back to a, the programs written as a return, provided
    // that a still has the same save number; a path without such an entry starts with none.
    if (!books.home.empty() && books.home != path) {
      Programs back = std::exchange(books.away[placeOf(path)], {});
      books.away[placeOf(books.home)].merge(std::exchange(books.written, std::move(back)));
    }
    books.home = path;
    // The number changes only after both places were looked up, and the books are stored with
    // their new home and number, as Open will need them.
    books.save = ++saves;
    files[path] = books;
    EXPECT_OK(doc.SaveTo(path));
  }
  void Open(const std::string &path) {
    if (path.empty()) return;
    cut = nullptr;
    EXPECT_OK(doc.OpenPath(path));
    books = files.at(path);
    books.Reopen();
    // The stored home tells where the file was saved. In another folder under the same name, with
    // nothing left at the old place, it counts as moved and keeps its programs; with another name,
    // or with a file still there, it counts as a copy. So left/a.qxp moved to right/a.qxp keeps
    // them, and moved to right/b.qxp doesn't.
    const bool isRenamed = fs::path(books.home).filename() != fs::path(path).filename();
    if (books.home != path && (isRenamed || files.contains(books.home))) books.BeginCopy();
    books.home = path;
  }
};

struct Event {
  const char *name;
  void (*happen)(Day &);
};

// One entry is drawn per step. "post again" does the same as "post", which gives plain posting a
// second place in the draw.
const Event kEvents[] = {
    {"post", [](Day &day) { day.Post(""); }},
    {"post, with a typed name", [](Day &day) { day.Post("O" + std::to_string(day.random.Int(1, 3))); }},
    {"post again", [](Day &day) { day.Post(""); }},
    {"another operation", [](Day &day) { day.AddOperation(); }},
    {"one is removed",
     [](Day &day) {
       if (ring_Count(day.doc.GetOperationRing()) > 1) day.cut = day.doc.RemoveOperation(&day.SomeOperation());
     }},
    {"and comes back",
     [](Day &day) {
       if (day.cut) day.doc.InsertOperationAfter(nullptr, std::move(day.cut));
     }},
    {"the other side, or the next plate",
     [](Day &day) {
       // The new operation has a number that no earlier program holds, so posting it over one of
       // them must ask.
       day.doc.DeleteAllOperations();
       day.AddOperation();
     }},
    {"Save",
     [](Day &day) {
       if (!day.books.home.empty()) day.SaveTo(day.books.home);
     }},
    {"Save As", [](Day &day) { day.SaveTo(day.SomePath()); }},
    {"a backup is saved",
     [](Day &day) {
       // Copied first, since SaveTo changes books.home. The second save brings back the programs
       // that the first one put away.
       const std::string home = day.books.home;
       if (home.empty()) return;
       day.SaveTo(day.SomePath());
       if (day.random.Chance()) day.Post("");
       day.SaveTo(home);
     }},
    {"Save As into a folder that is missing",
     [](Day &day) { EXPECT_NE(day.doc.SaveTo(TempPath("missing/a.qxp")), Status::Ok); }},
    {"New", [](Day &day) { day.NewPart(); }},
    {"Open", [](Day &day) { day.Open(day.SomeFile()); }},
    {"another shape under the old job",
     [](Day &day) {
       const std::string shape = WriteTempFile("shape.stl", BinaryStlOf(BoxSoup({{}, {9, 9, 9}})));
       EXPECT_OK(day.doc.OpenPath(shape, {.operations = false}));
       // The operations stay while the part loses its file, so it goes on like a copy that was not
       // saved yet.
       day.books.BeginCopy();
       day.books.home.clear();
     }},
    {"a file is copied",
     [](Day &day) {
       const std::string from = day.SomeFile(), to = day.SomePath();
       if (from.empty() || from == to) return;
       fs::copy_file(from, to, fs::copy_options::overwrite_existing);
       // The books are copied with their old home, by which Open tells the copy from the original.
       // The new save number keeps programs put away for the former file at this path from
       // returning.
       day.files[to] = day.files[from];
       day.files[to].save = ++day.saves;
       if (day.random.Chance()) day.Open(to);
     }},
    {"a file is moved",
     [](Day &day) {
       const std::string from = day.SomeFile(), to = day.SomePath();
       if (from.empty() || from == to) return;
       fs::rename(from, to);
       // Here the save number goes along, and the old path leaves files, which is how Open sees
       // that the original is gone.
       day.files[to] = day.files[from];
       day.files.erase(from);
       if (day.random.Chance()) day.Open(to);
     }},
    {"a program is deleted",
     [](Day &day) {
       // The books still list the program. MayReplace allows the post all the same, because it
       // looks first whether the file exists.
       const std::string program = TempPath("out/" + day.doc.GetTitle() + ".nc");
       if (fs::exists(program)) fs::remove(program);
     }},
};

TEST(Programs, AreReplacedAsTheBooksOfACarefulMachinistAllow) {
  Random random;
  for (int round = Trials(60); round > 0; --round) {
    // Emptied before the Day is made, whose constructor creates its folders here.
    fs::remove_all(TempPath(""));
    Day day(random);
    // Stops at the first failure, so the last event in the printed story is the one that went
    // wrong.
    for (int i = 0; i < 30 && !testing::Test::HasFailure(); ++i) {
      const Event &event = kEvents[random.Int(0, std::size(kEvents) - 1)];
      day.story += std::string(day.story.empty() ? "" : "; ") + event.name;
      event.happen(day);
    }
    ASSERT_FALSE(testing::Test::HasFailure()) << day.story;
  }
}

}  // namespace
