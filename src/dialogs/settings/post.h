// The sheets "Set Post-Processor Options" and "Select Post-Processor". Each is false, and changes nothing, when the
// user cancels.
#pragma once

#include <QStringList>
#include <cstdint>
#include <functional>

struct PostPreferences {
  QString folder, viewer;
  std::int32_t showSelection = 1, batchMode = 0, listing = 0;
};

bool EditPostOptions(PostPreferences &options);

struct PostChoice {
  QString post, outputPath;
  std::int32_t neverAgain = 0;
  QString note = {};  // on what will be posted
  // The post that writes no machine program, and the extension that the path gets when the choice goes there or back.
  QString clPost = {}, otherExtension = {};
  QString substitute = {};  // for a post that is not in the list
  // The file to which a post wrote last; empty for one that has written none.
  std::function<QString(const QString &post)> lastPathFor = [](const QString &) { return QString(); };
};

bool SelectPost(const QStringList &posts, PostChoice &choice);
