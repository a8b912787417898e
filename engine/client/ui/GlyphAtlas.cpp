#include "engine/client/ui/GlyphAtlas.h"

#include <cmath>
#include <sstream>

#include <boost/spirit/home/support/char_encoding/unicode/query.hpp>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_STROKER_H

namespace Talvaro
{

namespace
{

// FreeType 2.13.3 has made both unsigned.
using PointTag = std::remove_pointer_t<decltype(FT_Outline::tags)>;
using PointIndex = std::remove_pointer_t<decltype(FT_Outline::contours)>;

constexpr int maxSize = 4096; // width and height in texels

bool IsInvisible(char32_t code)
{
	namespace ucd = boost::spirit::ucd;
	return code >= 0x110000 || ucd::is_default_ignorable_code_point(code) || ucd::is_white_space(code) ||
		   ucd::is_control(code);
}
}

GlyphAtlas::GlyphAtlas(float scale) : scale(scale), pixels(static_cast<std::size_t>(size) * size)
{
	FT_Init_FreeType(&library);
	FT_Stroker_New(library, &stroker);
	for (int i = 0; i < Fonts::FileCount; ++i)
	{
		const Fonts::File &file = Fonts::FileAt(i);
		faces.push_back(nullptr);
		if (!file.path.empty() && FT_New_Face(library, file.path.c_str(), file.face, &faces.back()) != 0)
			faces.back() = nullptr;
	}
	MakeTexture();
}

GlyphAtlas::~GlyphAtlas()
{
	FT_Stroker_Done(stroker);
	FT_Done_FreeType(library); // its faces too
	Ogre::TextureManager::getSingleton().remove(texture);
}

void GlyphAtlas::MakeTexture()
{
	if (texture)
		Ogre::TextureManager::getSingleton().remove(texture);
	const auto side = static_cast<Ogre::uint>(size);
	texture = Ogre::TextureManager::getSingleton().createManual("Glyphs" + std::to_string(size), Ogre::RGN_DEFAULT,
																Ogre::TEX_TYPE_2D, side, side, 0, Ogre::PF_L8);
	dirtyRowsBegin = 0;
	dirtyRowsEnd = usedRows;
}

const GlyphAtlas::Glyph &GlyphAtlas::GetCharacter(char32_t code, Font font, float height, float outline, int subpixel)
{
	const int file = Fonts::FileFor(font, code);
	const auto heightKey = static_cast<std::uint64_t>(std::lround(height * 16.0f)) & 0x3FFF;
	const auto outlineKey = static_cast<std::uint64_t>(std::lround(outline * 16.0f)) & 0xFF;
	const auto [at, isNew] =
		characters.try_emplace(code | static_cast<std::uint64_t>(subpixel) << 21 |
							   static_cast<std::uint64_t>(font) << 23 | heightKey << 26 | outlineKey << 40);
	if (!isNew)
		return at->second;
	// What the fonts lack is drawn as a small box: left out, a name with it would look like one without it.
	const long unit = std::lround(height * scale * 64.0f);
	std::array<FT_Vector, 4> corners{{{unit / 10, 0}, {unit / 10, unit / 2}, {unit / 2, unit / 2}, {unit / 2, 0}}};
	std::array<PointTag, 4> tags{FT_CURVE_TAG_ON, FT_CURVE_TAG_ON, FT_CURVE_TAG_ON, FT_CURVE_TAG_ON};
	PointIndex end = 3;
	FT_Outline shape{1, 4, corners.data(), tags.data(), &end, 0};
	if (const FT_Face face = faces[static_cast<std::size_t>(file)])
	{
		FT_Set_Char_Size(face, 0, unit, 72, 72);
		// Light hinting snaps vertically only and keeps the designed advances.
		const bool isLoaded = FT_Load_Char(face, code, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) == 0;
		if ((isLoaded && face->glyph->outline.n_points > 0) || IsInvisible(code))
			shape = isLoaded ? face->glyph->outline : FT_Outline{};
		if (font == Font::Bold && file == Fonts::FileCount - 1) // which has no bold
		{
			FT_Outline_Embolden(&shape, unit / 30);
			FT_Outline_Translate(&shape, -unit / 60, -unit / 60);
		}
	}
	Rasterize(at->second, shape, 2.0f * outline * scale, false, subpixel);
	if (code == U'…') // Korean fonts centre the ellipsis vertically; move it to the baseline
		at->second.top = at->second.h;
	return at->second;
}

const GlyphAtlas::Glyph &GlyphAtlas::GetSymbol(const SymbolShape &symbol, float width, float outline)
{
	const auto [at, isNew] =
		symbols.try_emplace({&symbol, std::lround(width * scale * 4.0f), std::lround(outline * 16.0f)});
	if (!isNew)
		return at->second;
	std::vector<FT_Vector> points;
	std::vector<PointTag> tags;
	std::vector<PointIndex> ends;
	const float unit = width * scale / 24.0f;
	std::istringstream path(symbol.path + ",");
	path.imbue(std::locale::classic());
	for (char mark; path >> mark;)
	{
		float x = 0.0f, y = 0.0f;
		if (mark == ',')
			ends.push_back(static_cast<PointIndex>(points.size() - 1));
		else if ((mark == '~' ? path : path.unget()) >> x >> y)
		{
			points.push_back({std::lround(x * unit * 64.0f), std::lround(-y * unit * 64.0f)});
			tags.push_back(mark == '~' ? FT_CURVE_TAG_CONIC : FT_CURVE_TAG_ON);
		}
	}
	FT_Outline shape{static_cast<PointIndex>(ends.size()),
					 static_cast<PointIndex>(points.size()),
					 points.data(),
					 tags.data(),
					 ends.data(),
					 0};
	Rasterize(at->second, shape, 2.0f * outline * scale + symbol.lineWidth * unit, symbol.lineWidth > 0.0f, 0);
	return at->second;
}

void GlyphAtlas::Rasterize(Glyph &glyph, FT_Outline_ &source, float strokeWidth, bool isOpen, int subpixel)
{
	glyph.w = 0;
	if (source.n_points == 0)
		return;
	FT_Outline shape = source, stroked{};
	if (strokeWidth > 0.0f)
	{
		FT_UInt pointCount = 0, contourCount = 0;
		FT_Stroker_Set(stroker, std::lround(strokeWidth * 32.0f), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND,
					   0);
		FT_Stroker_ParseOutline(stroker, &shape, isOpen);
		FT_Stroker_GetCounts(stroker, &pointCount, &contourCount);
		FT_Outline_New(library, pointCount, static_cast<int>(contourCount), &stroked);
		stroked.n_points = stroked.n_contours = 0;
		FT_Stroker_Export(stroker, &stroked);
		shape = stroked;
	}
	FT_BBox box;
	FT_Outline_Translate(&shape, subpixel * 16, 0);
	FT_Outline_Get_CBox(&shape, &box);
	glyph.left = static_cast<int>(box.xMin >> 6);
	glyph.top = static_cast<int>((box.yMax + 63) >> 6);
	glyph.w = std::min(static_cast<int>((box.xMax + 63) >> 6) - glyph.left, 2048);
	glyph.h = std::min(glyph.top - static_cast<int>(box.yMin >> 6), 2048);
	const int height = (glyph.h + 3) / 4 * 4;
	auto &[x, y] = shelves.try_emplace(height, std::array{size, 0}).first->second;
	if (x + glyph.w > size)
	{
		if (usedRows + height > size && size < maxSize)
		{
			// Double the atlas. Existing glyphs keep their texel positions and each shelf extends to the right.
			std::vector<std::uint8_t> larger(static_cast<std::size_t>(size) * size * 4);
			for (int row = 0; row < usedRows; ++row)
				std::copy_n(&pixels[static_cast<std::size_t>(row) * size], size,
							&larger[static_cast<std::size_t>(row) * size * 2]);
			pixels = std::move(larger);
			size *= 2;
			MakeTexture();
		}
		if (x + glyph.w > size)
		{
			isFull |= usedRows + height > size;
			x = 0;
			y = isFull ? 0 : usedRows;
			usedRows += isFull ? 0 : height;
		}
	}
	glyph.x = x;
	glyph.y = y;
	x += glyph.w;
	dirtyRowsBegin = dirtyRowsEnd == 0 ? y : std::min(dirtyRowsBegin, y);
	dirtyRowsEnd = std::max(dirtyRowsEnd, y + glyph.h);
	FT_Outline_Translate(&shape, -glyph.left * 64, (glyph.h - glyph.top) * 64);
	FT_Bitmap bitmap{};
	bitmap.rows = static_cast<unsigned>(glyph.h);
	bitmap.width = static_cast<unsigned>(glyph.w);
	bitmap.pitch = size;
	bitmap.buffer = pixels.data() + static_cast<std::size_t>(glyph.y) * size + glyph.x;
	bitmap.num_grays = 256;
	bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
	FT_Outline_Get_Bitmap(library, &shape, &bitmap);
	FT_Outline_Done(library, &stroked);
}

bool GlyphAtlas::Upload()
{
	if (dirtyRowsEnd > dirtyRowsBegin)
		texture->getBuffer()->blitFromMemory(
			Ogre::PixelBox(static_cast<Ogre::uint32>(size), static_cast<Ogre::uint32>(dirtyRowsEnd - dirtyRowsBegin), 1,
						   Ogre::PF_L8, &pixels[static_cast<std::size_t>(dirtyRowsBegin) * size]),
			Ogre::Box(0, static_cast<Ogre::uint32>(dirtyRowsBegin), static_cast<Ogre::uint32>(size),
					  static_cast<Ogre::uint32>(dirtyRowsEnd)));
	dirtyRowsBegin = dirtyRowsEnd = 0;
	if (!isFull)
		return true;
	characters.clear();
	symbols.clear();
	shelves.clear();
	std::ranges::fill(pixels, 0);
	usedRows = 0;
	isFull = false;
	return false;
}

}
