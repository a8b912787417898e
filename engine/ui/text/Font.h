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

// Font metrics for text layout, available without a window. Loaded once per process and thread-safe. If font files are
// missing, advances are estimated and one warning is logged.
namespace Fonts
{
// Horizontal advance at font size 1.
float Advance(Font font, char32_t code);
// Distance from the vertical centre of a line down to its baseline, at font size 1.
float BaselineOffset(Font font);

// For painters: the font files, and which of them has the glyph for a code point.
struct File
{
	std::string path;
	int face = 0; // face index within the file
};
inline constexpr int FileCount = 4; // one per Font, then the fallback font
const File &FileAt(int index);      // an empty path for a font that is not installed
int FileFor(Font font, char32_t code);
}

}
