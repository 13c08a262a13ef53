// Command: what a menu entry, a button of a bar or a key does. It is declared once, in the file of its handler:
//
//   const Command kExportRegions{{.id = 32865, .name = "Export Regions", .prompt = "Write all curves to a region file",
//                                 .enabled = [] { return CLumDoc::Get().GetCurveCount() > 0; },
//                                 .run = OnExportRegions}};
//
// Menus and bars (menus.h) name only its id, and a CommandRouter takes that to it. The folder needs the word "whole" in
// src/layers.txt, or the linker drops the file.
#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "classlib/controls/Control.h"

struct CommandDeclaration {
  int id = 0;
  const char *name = "";      // in the lines of the command line
  const char *prompt = "";    // for the status bar
  const char *key = nullptr;  // "Ctrl+S"

  // Asked whenever the program is idle, so none may walk a list. Without them it is enabled, shown, has no check mark,
  // and its menu gives the text.
  std::function<bool()> enabled, checked, shown;
  std::function<QString()> text;

  // For a command that changes nothing that a computation or a pick uses. All other commands are refused while one is
  // under way, so no handler has to ask.
  bool whileBusy = false;
  Action run;

  // In the user's language, in which "PROMPT\nNAME" is the text with the command's number.
  QString Name() const;
  QString Prompt() const;
};

class Command {
 public:
  // An id that is declared already ends the program, with its number.
  explicit Command(CommandDeclaration commandDeclaration);
  ~Command();
  Command(const Command &) = delete;
  Command &operator=(const Command &) = delete;

  // Null for an id that nobody has declared.
  static const CommandDeclaration *Find(int id);
  // In the order of their ids.
  static std::vector<const CommandDeclaration *> All();

 private:
  const CommandDeclaration declaration;
};

// The second base of a widget that has its own idea of some ids, as a tree has of Cut. It takes them for as long as
// the keyboard's focus is in it.
class CommandPane {
 public:
  // Null for an id that it leaves to its declaration.
  virtual const CommandDeclaration *FindCommand(int id) const = 0;

 protected:
  ~CommandPane() = default;
};
