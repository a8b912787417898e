#pragma once

#include <cstdint>
#include <map>
#include <unordered_map>
#include <vector>

#include <Ogre.h>

#include "engine/ui/paint/Painter.h"

struct FT_LibraryRec_;
struct FT_FaceRec_;
struct FT_StrokerRec_;
struct FT_Outline_;

namespace Talvaro
{

// A sheet on which each letter and symbol is drawn when it is first needed, at its exact size.
class GlyphSheet
{
public:
	explicit GlyphSheet(float scale);
	~GlyphSheet();

	// Texels, and the distance of the upper left one from the pen.
	struct Glyph
	{
		int x = 0, y = 0, w = -1, h = 0, left = 0, top = 0;
	};
	// `quarter` of a pixel at which the letter begins. Sizes and outlines are in logical pixels.
	const Glyph &Letter(char32_t code, Font font, float size, float outline, int quarter);
	const Glyph &Symbol(const SymbolShape &symbol, float size, float outline);

	// Sends what is new to the graphics card. False when the sheet was full: then it is empty again.
	bool Upload();
	const Ogre::TexturePtr &Texture() const { return texture; }

private:
	void Draw(Glyph &glyph, FT_Outline_ &shape, float line, bool isOpen, int quarter);
	void MakeTexture();

	const float scale;
	FT_LibraryRec_ *library = nullptr;
	FT_StrokerRec_ *stroker = nullptr;
	std::vector<FT_FaceRec_ *> faces; // by the font files' numbers
	std::unordered_map<std::uint64_t, Glyph> letters;
	std::map<std::tuple<const SymbolShape *, int, int>, Glyph> symbols;
	std::map<int, std::array<int, 2>> shelves; // by height: where the next glyph goes
	int size = 2048;                           // texels of the sheet, both ways
	std::vector<std::uint8_t> sheet;
	int usedRows = 0, changedFrom = 0, changedTo = 0;
	bool isFull = false;
	Ogre::TexturePtr texture;
};

}
