// What the "Default" buttons put into the block formats, and how samples show a word that has several choices.
#pragma once

#include <string>

#include "ppg/ppg.h"

inline constexpr int kPlaneCount = 3;

std::string DefaultLinearBlock(const PostDefinition &definition);
std::string DefaultRapidBlock(const PostDefinition &definition);
std::string DefaultArcBlock(const PostDefinition &definition, PostPlane plane);
// `lead` ends the block.
std::string DefaultHelixBlock(const PostDefinition &definition, PostPlane plane, std::string_view lead);
// `code` begins the block.
std::string DefaultRotaryBlock(std::string_view code);

// "{G02/G03}", and "{G17/G18/G19}". What is the same stands once, without braces.
std::string ArcCodeChoices(const std::string &clockwise, const std::string &counterClockwise);
std::string PlaneCodeChoices(const PostDefinition &definition);
