#pragma once

#include <string>

namespace Talvaro
{

enum class Font : unsigned char
{
	Body,
	Bold,
	Heading,
};

// What text layout needs to know of the fonts, without a window. Read once per process; safe from any thread. Without
// the font files the widths are guessed, and a log line says so once.
namespace Fonts
{
// Width of a letter at size 1.
float Advance(Font font, char32_t code);
// How far below the middle of a line its letters stand, at size 1.
float BaseLine(Font font);

// For painters: the files, in the order in which they are asked for a letter, and the one that has it.
struct File
{
	std::string path;
	int face = 0; // inside the file
};
inline constexpr int FileCount = 4; // those of Font, then the one for letters that they lack
const File &FileAt(int index);      // an empty path for a font that is not installed
int FileFor(Font font, char32_t code);
}

}
