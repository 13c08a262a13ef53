/*
 * Keeps a registry of commands by id. Each Command enters a pointer to its own declaration when
 * constructed and removes it when destroyed, so Find and All see just the commands alive.
 */
#include "classlib/commands/Command.h"

#include <map>

#include "classlib/Language.h"

namespace {

// Made on first use: commands are static objects of other files.
std::map<int, const CommandDeclaration *> &Declared() {
  static std::map<int, const CommandDeclaration *> declared;
  return declared;
}

QString PromptAndName(const CommandDeclaration &command) {
  return NumberedText(command.id, std::string(command.prompt) + '\n' + command.name);
}

}  // namespace

QString CommandDeclaration::Name() const { return PromptAndName(*this).section('\n', -1); }
// From "Write all curves\nExport Regions" this takes the first line and Name the last; a text
// without a line break serves as both.
QString CommandDeclaration::Prompt() const { return PromptAndName(*this).section('\n', 0, 0); }

Command::Command(CommandDeclaration commandDeclaration) : declaration(std::move(commandDeclaration)) {
  if (!Declared().emplace(declaration.id, &declaration).second) qFatal("Command %d is declared twice", declaration.id);
}

// The map was built inside the first constructor, so it outlives static commands.
Command::~Command() { Declared().erase(declaration.id); }

const CommandDeclaration *Command::Find(int id) {
  const auto found = Declared().find(id);
  return found == Declared().end() ? nullptr : found->second;
}

std::vector<const CommandDeclaration *> Command::All() {
  std::vector<const CommandDeclaration *> all;
  for (const auto &[id, declaration] : Declared()) all.push_back(declaration);
  return all;
}
