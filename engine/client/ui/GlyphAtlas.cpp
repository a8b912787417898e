#include "engine/client/ui/GlyphAtlas.h"

#include <cmath>
#include <sstream>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_STROKER_H

namespace Talvaro
{

namespace
{

constexpr int largest = 4096; // texels of the sheet, both ways

}

GlyphSheet::GlyphSheet(float scale) : scale(scale), sheet(static_cast<std::size_t>(size) * size)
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

GlyphSheet::~GlyphSheet()
{
	FT_Stroker_Done(stroker);
	FT_Done_FreeType(library); // its faces too
	Ogre::TextureManager::getSingleton().remove(texture);
}

void GlyphSheet::MakeTexture()
{
	if (texture)
		Ogre::TextureManager::getSingleton().remove(texture);
	const auto side = static_cast<Ogre::uint>(size);
	texture = Ogre::TextureManager::getSingleton().createManual("Glyphs" + std::to_string(size), Ogre::RGN_DEFAULT,
																Ogre::TEX_TYPE_2D, side, side, 0, Ogre::PF_L8);
	changedFrom = 0;
	changedTo = usedRows;
}

const GlyphSheet::Glyph &GlyphSheet::Letter(char32_t code, Font font, float height, float outline, int quarter)
{
	const int file = Fonts::FileFor(font, code);
	const auto tall = static_cast<std::uint64_t>(std::lround(height * 16.0f)) & 0x3FFF;
	const auto wide = static_cast<std::uint64_t>(std::lround(outline * 16.0f)) & 0xFF;
	const auto [at, isNew] = letters.try_emplace(code | static_cast<std::uint64_t>(quarter) << 21 |
												 static_cast<std::uint64_t>(file) << 23 | tall << 26 | wide << 40);
	if (!isNew)
		return at->second;
	// Without a font a small block stands for each letter.
	const long unit = std::lround(height * scale * 64.0f);
	std::array<FT_Vector, 4> corners{{{unit / 10, 0}, {unit / 10, unit / 2}, {unit / 2, unit / 2}, {unit / 2, 0}}};
	std::array<char, 4> tags{FT_CURVE_TAG_ON, FT_CURVE_TAG_ON, FT_CURVE_TAG_ON, FT_CURVE_TAG_ON};
	short end = 3;
	FT_Outline shape{1, 4, corners.data(), tags.data(), &end, 0};
	if (const FT_Face face = faces[static_cast<std::size_t>(file)])
	{
		FT_Set_Char_Size(face, 0, unit, 72, 72);
		// Light hinting moves heights to whole pixels and leaves widths as designed.
		const bool isRead = FT_Load_Char(face, code, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) == 0;
		shape = isRead ? face->glyph->outline : FT_Outline{};
	}
	Draw(at->second, shape, 2.0f * outline * scale, false, quarter);
	if (code == U'…') // Korean fonts hang it at half height
		at->second.top = at->second.h;
	return at->second;
}

const GlyphSheet::Glyph &GlyphSheet::Symbol(const SymbolShape &symbol, float width, float outline)
{
	const auto [at, isNew] =
		symbols.try_emplace({&symbol, std::lround(width * scale * 4.0f), std::lround(outline * 16.0f)});
	if (!isNew)
		return at->second;
	std::vector<FT_Vector> points;
	std::vector<char> tags;
	std::vector<short> ends;
	const float unit = width * scale / 24.0f;
	std::istringstream path(symbol.path + ",");
	path.imbue(std::locale::classic());
	for (char mark; path >> mark;)
	{
		float x = 0.0f, y = 0.0f;
		if (mark == ',')
			ends.push_back(static_cast<short>(points.size() - 1));
		else if ((mark == '~' ? path : path.unget()) >> x >> y)
		{
			points.push_back({std::lround(x * unit * 64.0f), std::lround(-y * unit * 64.0f)});
			tags.push_back(mark == '~' ? FT_CURVE_TAG_CONIC : FT_CURVE_TAG_ON);
		}
	}
	FT_Outline shape{
		static_cast<short>(ends.size()), static_cast<short>(points.size()), points.data(), tags.data(), ends.data(), 0};
	Draw(at->second, shape, 2.0f * outline * scale + symbol.lineWidth * unit, symbol.lineWidth > 0.0f, 0);
	return at->second;
}

void GlyphSheet::Draw(Glyph &glyph, FT_Outline_ &given, float line, bool isOpen, int quarter)
{
	glyph.w = 0;
	if (given.n_points == 0)
		return;
	FT_Outline shape = given, wide{};
	if (line > 0.0f)
	{
		FT_UInt pointCount = 0, contourCount = 0;
		FT_Stroker_Set(stroker, std::lround(line * 32.0f), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
		FT_Stroker_ParseOutline(stroker, &shape, isOpen);
		FT_Stroker_GetCounts(stroker, &pointCount, &contourCount);
		FT_Outline_New(library, pointCount, static_cast<int>(contourCount), &wide);
		wide.n_points = wide.n_contours = 0;
		FT_Stroker_Export(stroker, &wide);
		shape = wide;
	}
	FT_BBox box;
	FT_Outline_Translate(&shape, quarter * 16, 0);
	FT_Outline_Get_CBox(&shape, &box);
	glyph.left = static_cast<int>(box.xMin >> 6);
	glyph.top = static_cast<int>((box.yMax + 63) >> 6);
	glyph.w = std::min(static_cast<int>((box.xMax + 63) >> 6) - glyph.left, 2048);
	glyph.h = std::min(glyph.top - static_cast<int>(box.yMin >> 6), 2048);
	const int height = (glyph.h + 3) / 4 * 4;
	auto &[x, y] = shelves.try_emplace(height, std::array{size, 0}).first->second;
	if (x + glyph.w > size)
	{
		if (usedRows + height > size && size < largest)
		{
			// Rows stay where they are, and every shelf goes on in the new room beside them.
			std::vector<std::uint8_t> larger(static_cast<std::size_t>(size) * size * 4);
			for (int row = 0; row < usedRows; ++row)
				std::copy_n(&sheet[static_cast<std::size_t>(row) * size], size,
							&larger[static_cast<std::size_t>(row) * size * 2]);
			sheet = std::move(larger);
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
	changedFrom = changedTo == 0 ? y : std::min(changedFrom, y);
	changedTo = std::max(changedTo, y + glyph.h);
	FT_Outline_Translate(&shape, -glyph.left * 64, (glyph.h - glyph.top) * 64);
	FT_Bitmap bitmap{};
	bitmap.rows = static_cast<unsigned>(glyph.h);
	bitmap.width = static_cast<unsigned>(glyph.w);
	bitmap.pitch = size;
	bitmap.buffer = sheet.data() + static_cast<std::size_t>(glyph.y) * size + glyph.x;
	bitmap.num_grays = 256;
	bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
	FT_Outline_Get_Bitmap(library, &shape, &bitmap);
	FT_Outline_Done(library, &wide);
}

bool GlyphSheet::Upload()
{
	if (changedTo > changedFrom)
		texture->getBuffer()->blitFromMemory(
			Ogre::PixelBox(static_cast<Ogre::uint32>(size), static_cast<Ogre::uint32>(changedTo - changedFrom), 1,
						   Ogre::PF_L8, &sheet[static_cast<std::size_t>(changedFrom) * size]),
			Ogre::Box(0, static_cast<Ogre::uint32>(changedFrom), static_cast<Ogre::uint32>(size),
					  static_cast<Ogre::uint32>(changedTo)));
	changedFrom = changedTo = 0;
	if (!isFull)
		return true;
	letters.clear();
	symbols.clear();
	shelves.clear();
	std::ranges::fill(sheet, 0);
	usedRows = 0;
	isFull = false;
	return false;
}

}
