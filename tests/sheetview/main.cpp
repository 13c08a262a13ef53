// sheetview, the developers' probe into the dialogs: it opens a sheet on stored blocks, works in it and tells what
// came of it. What goes wrong is one line on the standard error stream and exit code 1.
#include <QDir>
#include <algorithm>
#include <cstdio>
#include <span>
#include <stdexcept>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "classlib/Application.h"
#include "classlib/forms/PageTabs.h"
#include "classlib/messages.h"
#include "classlib/steps.h"
#include "dialogs/LongLabels.h"
#include "dialogs/sheets.h"

namespace {

constexpr char kUsage[] = R"(sheetview NAME [OPTION...]
  --inch                        the part is in inches; otherwise in millimetres
  --cut IN.bin, --entry IN.bin  the blocks; otherwise the operation's defaults. Also --hole, --holeaux, --rotate and
                                --clearance
  --part BOTTOM,TOP             the heights of the part; otherwise 0,25
  --do "STEP; STEP..."          set BLOCK FIELD VALUE (before the sheet opens), tab TITLE, click ID, up ID, down ID,
                                type ID TEXT, select ID INDEX (list or slider), press Generate|Save|OK|Cancel|Escape
  --out DIR                     writes the blocks: cut.bin, entry.bin, hole.bin, ...
  --shots DIR                   writes the pages as the steps leave them: 1.png, 2.png, ...; inner tabs 2-1.png, ...
  --long                        makes every label half as long again
Without --do and --shots the sheet is yours. QT_SCALE_FACTOR=2 doubles the scale, QT_FONT_DPI=130 enlarges the font.
NAME is one of:
)";

struct Job {
  KnownSheet sheet;
  Blocks blocks;
  SheetScene scene;
  std::string steps, outFolder, shotFolder;
  bool unattended = false, longLabels = false;

  // Edits the blocks it is given and not those of the job, so that a sheet can also be opened on a
  // copy.
  int Open(Blocks &edited) const { return sheet.run(edited, scene); }
};

// Failures travel as exceptions up to main(), which prints them as one line.
void Require(bool condition, const std::string &otherwise) {
  if (!condition) throw std::runtime_error(otherwise);
}

template <class Block>
std::span<char> RawBytes(Block &block) {
  // A view of the block itself and no copy: what is read into it changes the block, which must
  // outlive the span.
  return {reinterpret_cast<char *>(&block), sizeof block};
}

// The names serve twice: "cut" stands for the option --cut and for the file cut.bin.
std::map<std::string, std::span<char>> BlocksByName(Blocks &blocks) {
  return {{"cut", RawBytes(blocks.cut())},        {"entry", RawBytes(blocks.entry())},
          {"hole", RawBytes(*blocks.hole)},       {"holeaux", RawBytes(*blocks.holeAux)},
          {"rotate", RawBytes(*blocks.rotation)}, {"clearance", RawBytes(*blocks.clearance)}};
}

void ReadBlock(const std::string &path, std::span<char> block) {
  InputFile file;
  Require(file.Open(path) == Status::Ok, "cannot open " + path);
  // The size must match exactly, since the bytes are taken over as they are, without conversion.
  Require(file.Size() == std::ssize(block) && file.Read(block.data(), block.size()) == Status::Ok,
          path + text_Format(" is no block of %zu bytes", block.size()));
}

void ReadHeights(std::string_view text, BoundingBox &part) {
  // Takes the number off the front: "0,25" gives 0 and leaves ",25", from which the comma is
  // dropped before the top is parsed. Equal heights are allowed.
  const std::optional<double> bottom = text_TakeDouble(text);
  const std::optional<double> top = text.starts_with(',') ? text_ParseDouble(text.substr(1)) : std::nullopt;
  Require(bottom && top && *bottom <= *top, "--part takes BOTTOM,TOP");
  part.min.z = *bottom;
  part.max.z = *top;
}

void TakeOption(const std::string &option, const std::string &value, Job &job) {
  // Steps or pictures mean that nobody sits at the sheet; --out alone leaves it to the user.
  job.unattended |= option == "--do" || option == "--shots";
  for (const auto &[name, block] : BlocksByName(job.blocks)) {
    if (option == "--" + name) return ReadBlock(value, block);
  }
  if (option == "--part") return ReadHeights(value, job.scene.part);
  // After this check, what is neither --do nor --out below can only be --shots.
  Require(option == "--do" || option == "--out" || option == "--shots", "there is no option " + option);
  (option == "--do" ? job.steps : option == "--out" ? job.outFolder : job.shotFolder) = value;
}

// Carries out the `set` steps and leaves the others.
void ApplySets(Job &job) {
  // The list is emptied as it is split, so the loop can refill it: "set cut X 1; tab A" leaves
  // only the tab step.
  for (const std::string &step : SplitSteps(std::exchange(job.steps, {}))) {
    std::string_view words = step;
    // Takes "set" off the front, so that the block, field and value remain for Set().
    if (MStr_TakeWord(words) == "set") {
      Require(job.blocks.Set(words), '"' + step + "\": no field there takes this value");
    } else {
      job.steps += step + ';';
    }
  }
}

Job ReadJob(const std::vector<std::string> &words) {
  Require(KnownSheets().contains(words[0]), "there is no sheet \"" + words[0] + "\"; sheetview alone lists them");
  const KnownSheet &sheet = KnownSheets().at(words[0]);
  // Looked up ahead of the loop, because the blocks are built for a unit system and --inch may
  // stand anywhere.
  const bool metric = std::ranges::count(words, "--inch") == 0;
  Job job{sheet, Blocks(sheet.type, metric), {.metric = metric, .part = kSamplePart}};
  for (auto word = words.begin() + 1; word != words.end(); ++word) {
    if (*word == "--long") {
      job.longLabels = true;
    } else if (*word != "--inch") {
      Require(word + 1 != words.end(), *word + " needs a value");
      // An option and its value are neighbours; the extra step below passes over the value.
      TakeOption(word[0], word[1], job);
      ++word;
    }
  }
  return job;
}

std::string PathIn(const std::string &folder, const std::string &name) {
  Require(QDir().mkpath(folder.c_str()), "cannot make the folder " + folder);
  return folder + '/' + name;
}

void Shoot(QWidget &page, const std::string &path) {
  PageTabs::Reveal(page);
  page.window()->resize(page.window()->sizeHint());  // however small the screen is
  // Lets Qt deal with the pending resize and layout before the window is grabbed.
  QApplication::processEvents();
  Require(page.window()->grab().save(path.c_str()), "cannot write " + path);
}

void ShootPages(const QWidget &window, const std::string &folder) {
  // The window must contain a QTabWidget, as the pointer is not tested; for the inner tabs a null
  // is expected and ends the loop at once.
  const QTabWidget &tabs = *window.findChild<QTabWidget *>();
  for (int index = 0; index < tabs.count(); ++index) {
    Shoot(*tabs.widget(index), PathIn(folder, text_Format("%d.png", index + 1)));
    const QTabWidget *inner = tabs.widget(index)->findChild<QTabWidget *>();
    for (int sub = 0; inner && sub < inner->count(); ++sub) {
      // The first inner tab of the second page becomes 2-1.png, beside 2.png for the page as it
      // was found.
      Shoot(*inner->widget(sub), PathIn(folder, text_Format("%d-%d.png", index + 1, sub + 1)));
    }
  }
}

void WriteBlocks(Job &job) {
  if (job.outFolder.empty()) return;
  for (const auto &[name, block] : BlocksByName(job.blocks)) {
    const std::string path = PathIn(job.outFolder, name + ".bin");
    Require(file_Write(path, {block.data(), block.size()}) == Status::Ok, "cannot write " + path);
  }
}

int RunUnattended(Job &job) {
  // Does nothing once the steps have closed the sheet, as there is no longer a visible window to
  // take.
  const auto shoot = [&](QWidget &window) {
    if (!job.shotFolder.empty() && window.isVisible()) ShootPages(window, job.shotFolder);
  };
  const int outcome = RunModal([&] { return job.Open(job.blocks); },
                               [&](QWidget &window) {
                                 DoSteps(window, job.steps);
                                 shoot(window);
                               });
  // A sheet that the steps have closed is opened again for its pictures, so that they can't change the outcome.
  Blocks copy = job.blocks;
  if (outcome != kStillOpen && !job.shotFolder.empty()) RunModal([&] { return job.Open(copy); }, shoot);
  return outcome;
}

int RunSheet(Job &job, int argc, char **argv) {
  // Must come before the sheet opens, since these steps change the stored blocks and not the
  // fields on the screen.
  ApplySets(job);
  Require(job.unattended || Application::HasDisplay(), "there is no display; give --do or --shots");
  // Qt reads the variable when the application is constructed, so it has to be set before. A
  // platform that the user has chosen is kept.
  if (job.unattended) setenv("QT_QPA_PLATFORM", "offscreen", false);
  Application application(argc, argv, "sheetview");
  LongLabels longLabels;
  // Installed before the sheet is built, so that its labels are already translated to the longer
  // ones.
  if (job.longLabels) Application::installTranslator(&longLabels);
  // Has to live as long as the sheet runs. Unattended, each message is printed and answered with
  // OK, as nobody could close a box.
  const MessageInterceptor printer([&](const Message &message) {
    std::printf("message %s\n", qUtf8Printable(message.text));
    return job.unattended ? Answer::Ok : ShowMessageBox(message);
  });
  return job.unattended ? RunUnattended(job) : job.Open(job.blocks);
}

// The blocks are written even when a step fails.
void Run(Job job, int argc, char **argv) {
  int outcome = kStillOpen;
  try {
    outcome = RunSheet(job, argc, argv);
  } catch (...) {
    WriteBlocks(job);
    throw;
  }
  WriteBlocks(job);
  // Says "open" when the steps ended without closing the sheet, otherwise the number it returned.
  std::printf("result %s\n", outcome == kStillOpen ? "open" : std::to_string(outcome).c_str());
}

}  // namespace

int main(int argc, char **argv) try {
  if (argc > 1) {
    // Qt is told of one argument, the program's name, so it doesn't look at the options meant for
    // sheetview.
    Run(ReadJob({argv + 1, argv + argc}), 1, argv);
  } else {
    std::fputs(kUsage, stdout);
    for (const auto &[name, sheet] : KnownSheets()) std::printf("  %s\n", name.c_str());
  }
  return 0;
} catch (const std::exception &failure) {
  std::fprintf(stderr, "sheetview: %s\n", failure.what());
  return 1;
}
