// sheetview, the developers' probe into the dialogs: it opens a sheet on two stored blocks, works in it and tells what
// came of it. What goes wrong is one line on the standard error stream and exit code 1.
#include <QDir>
#include <cstdio>
#include <stdexcept>

#include "cfiles/base/MStr.h"
#include "cfiles/base/OutputFile.h"
#include "cfiles/base/text.h"
#include "classlib/Application.h"
#include "classlib/PageTabs.h"
#include "classlib/messages.h"
#include "classlib/steps.h"
#include "dialogs/sheets.h"

namespace {

constexpr char kUsage[] = R"(sheetview NAME [OPTION...]
  --cut IN.bin, --entry IN.bin  the blocks; otherwise the defaults in millimetres
  --part BOTTOM,TOP             the heights of the part; otherwise 0,25
  --do "STEP; STEP..."          set cut|entry OFFSET VALUE (before the sheet opens), tab TITLE, click ID, up ID, down ID,
                                type ID TEXT, select ID INDEX, press Generate|Save|Cancel|Escape
  --out DIR                     writes cut.bin and entry.bin
  --shots DIR                   writes the pages as the steps leave them: 1.png, 2.png, ...; inner tabs 2-1.png, ...
  --long                        makes every label half as long again
Without --do and --shots the sheet is yours. QT_SCALE_FACTOR=2 doubles the scale, QT_FONT_DPI=130 enlarges the font.
NAME is one of:
)";

struct Job {
  SheetRunner sheet = nullptr;
  Blocks blocks;
  BoundingBox part = kSamplePart;
  std::string steps, outFolder, shotFolder;
  bool unattended = false, longLabels = false;
};

void Require(bool condition, const std::string &otherwise) {
  if (!condition) throw std::runtime_error(otherwise);
}

template <class Block>
void ReadBlock(const std::string &path, Block &block) {
  InputFile file;
  Require(file.Open(path) == Status::Ok, "cannot open " + path);
  Require(file.Size() == sizeof block && file.Read(&block, sizeof block) == Status::Ok,
          path + text_Format(" is no block of %zu bytes", sizeof block));
}

void ReadHeights(std::string_view text, BoundingBox &part) {
  const std::optional<double> bottom = text_TakeDouble(text);
  const std::optional<double> top = text.starts_with(',') ? text_ParseDouble(text.substr(1)) : std::nullopt;
  Require(bottom && top && *bottom <= *top, "--part takes BOTTOM,TOP");
  part.min.z = *bottom;
  part.max.z = *top;
}

void TakeOption(const std::string &option, const std::string &value, Job &job) {
  job.unattended |= option == "--do" || option == "--shots";
  if (option == "--cut") return ReadBlock(value, job.blocks.cut);
  if (option == "--entry") return ReadBlock(value, job.blocks.entry);
  if (option == "--part") return ReadHeights(value, job.part);
  Require(option == "--do" || option == "--out" || option == "--shots", "there is no option " + option);
  (option == "--do" ? job.steps : option == "--out" ? job.outFolder : job.shotFolder) = value;
}

// Carries out the `set` steps and leaves the others.
void ApplySets(Job &job) {
  for (const std::string &step : SplitSteps(std::exchange(job.steps, {}))) {
    std::string_view words = step;
    if (MStr_TakeWord(words) == "set") {
      Require(job.blocks.Set(words), '"' + step + "\": no field there takes this value");
    } else {
      job.steps += step + ';';
    }
  }
}

Job ReadJob(const std::vector<std::string> &words) {
  Require(KnownSheets().contains(words[0]), "there is no sheet \"" + words[0] + "\"; sheetview alone lists them");
  Job job{KnownSheets().at(words[0])};
  for (auto word = words.begin() + 1; word != words.end(); ++word) {
    if (*word == "--long") {
      job.longLabels = true;
    } else {
      Require(word + 1 != words.end(), *word + " needs a value");
      TakeOption(word[0], word[1], job);
      ++word;
    }
  }
  return job;
}

// A wordy language. Sentences stay as they are, so that messages can still be told.
class LongLabels : public QTranslator {
  QString translate(const char *context, const char *english, const char *, int) const override {
    const QString text = english, letters = QString(english).remove('&');
    const bool ours = QStringList{"QObject", "QDialog"}.contains(context);
    if (!ours || text.endsWith('.') || text.endsWith('!')) return {};
    return text + (' ' + letters).left((letters.size() + 1) / 2);
  }
  bool isEmpty() const override { return false; }
};

std::string PathIn(const std::string &folder, const std::string &name) {
  Require(QDir().mkpath(folder.c_str()), "cannot make the folder " + folder);
  return folder + '/' + name;
}

void Shoot(QWidget &page, const std::string &path) {
  PageTabs::Reveal(page);
  page.window()->resize(page.window()->sizeHint());  // however small the screen is
  QApplication::processEvents();
  Require(page.window()->grab().save(path.c_str()), "cannot write " + path);
}

void ShootPages(const QWidget &window, const std::string &folder) {
  const QTabWidget &tabs = *window.findChild<QTabWidget *>();
  for (int index = 0; index < tabs.count(); ++index) {
    Shoot(*tabs.widget(index), PathIn(folder, text_Format("%d.png", index + 1)));
    const QTabWidget *inner = tabs.widget(index)->findChild<QTabWidget *>();
    for (int sub = 0; inner && sub < inner->count(); ++sub) {
      Shoot(*inner->widget(sub), PathIn(folder, text_Format("%d-%d.png", index + 1, sub + 1)));
    }
  }
}

void WriteBlocks(const Job &job) {
  if (job.outFolder.empty()) return;
  for (const auto &[name, bytes] :
       {std::pair{"cut.bin", BytesOf(job.blocks.cut)}, {"entry.bin", BytesOf(job.blocks.entry)}}) {
    Require(file_Write(PathIn(job.outFolder, name), bytes) == Status::Ok, std::string("cannot write ") + name);
  }
}

int RunUnattended(Job &job) {
  const auto shoot = [&](QWidget &window) {
    if (!job.shotFolder.empty() && window.isVisible()) ShootPages(window, job.shotFolder);
  };
  const int outcome = RunModal([&] { return job.sheet(job.blocks, job.part); },
                               [&](QWidget &window) { DoSteps(window, job.steps), shoot(window); });
  // A sheet that the steps have closed is opened again for its pictures, so that they can't change the outcome.
  Blocks copy = job.blocks;
  if (outcome != kStillOpen && !job.shotFolder.empty()) RunModal([&] { return job.sheet(copy, job.part); }, shoot);
  return outcome;
}

int RunSheet(Job &job, int argc, char **argv) {
  ApplySets(job);
  Require(job.unattended || Application::HasDisplay(), "there is no display; give --do or --shots");
  if (job.unattended) setenv("QT_QPA_PLATFORM", "offscreen", false);
  Application application(argc, argv, "sheetview");
  LongLabels longLabels;
  if (job.longLabels) Application::installTranslator(&longLabels);
  const MessageInterceptor printer([&](const Message &message) {
    std::printf("message %s\n", qUtf8Printable(message.text));
    return job.unattended ? Answer::Ok : ShowMessageBox(message);
  });
  return job.unattended ? RunUnattended(job) : job.sheet(job.blocks, job.part);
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
  outcome == kStillOpen ? std::printf("result open\n") : std::printf("result %d\n", outcome);
}

}  // namespace

int main(int argc, char **argv) try {
  if (argc > 1) {
    Run(ReadJob({argv + 1, argv + argc}), 1, argv);
  } else {
    std::fputs(kUsage, stdout);
    for (const auto &[name, run] : KnownSheets()) std::printf("  %s\n", name.c_str());
  }
  return 0;
} catch (const std::exception &failure) {
  std::fprintf(stderr, "sheetview: %s\n", failure.what());
  return 1;
}
