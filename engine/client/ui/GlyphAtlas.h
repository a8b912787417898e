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

// A shelf-packed texture atlas into which characters and symbols are rasterised on first use, at their exact size.
class GlyphAtlas
{
public:
	explicit GlyphAtlas(float scale);
	~GlyphAtlas();

	// The rectangle in the atlas, and the bearing from the pen position to its top left corner.
	struct Glyph
	{
		int x = 0, y = 0, w = -1, h = 0, left = 0, top = 0;
	};
	// `subpixel` is the horizontal offset in quarter pixels. Sizes and outlines are in logical pixels.
	const Glyph &GetCharacter(char32_t code, Font font, float size, float outline, int subpixel);
	const Glyph &GetSymbol(const SymbolShape &symbol, float size, float outline);

	// Uploads the dirty rows to the GPU. Returns false if the atlas overflowed, in which case it has been cleared.
	bool Upload();
	const Ogre::TexturePtr &Texture() const { return texture; }

private:
	void Rasterize(Glyph &glyph, FT_Outline_ &shape, float strokeWidth, bool isOpen, int subpixel);
	void MakeTexture();

	const float scale;
	FT_LibraryRec_ *library = nullptr;
	FT_StrokerRec_ *stroker = nullptr;
	std::vector<FT_FaceRec_ *> faces; // indexed like Fonts::FileAt
	std::unordered_map<std::uint64_t, Glyph> characters;
	std::map<std::tuple<const SymbolShape *, int, int>, Glyph> symbols;
	std::map<int, std::array<int, 2>> shelves; // by height: position of the next glyph
	int size = 2048;                           // width and height in texels
	std::vector<std::uint8_t> pixels;
	int usedRows = 0, dirtyRowsBegin = 0, dirtyRowsEnd = 0;
	bool isFull = false;
	Ogre::TexturePtr texture;
};

}
