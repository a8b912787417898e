#include "engine/ui/text/Font.h"

#include <array>
#include <atomic>
#include <filesystem>
#include <memory>
#include <mutex>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H

#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

struct Face
{
	Fonts::File file;
	FT_Face face = nullptr;
	float unit = 0.0f; // one font unit at size 1
};

// Advances of 256 letters in a row, and which file has each.
struct Page
{
	std::array<float, 256> advance{};
	std::array<unsigned char, 256> file{};
};

// The letters of the whole Unicode range, by pages that are filled when first needed. Filled pages never change.
struct FaceTable
{
	std::array<Face, Fonts::FileCount> faces;
	std::array<std::array<std::atomic<Page *>, 0x1100>, 3> pages{};
	std::mutex filling; // FreeType faces are not to be shared
	FT_Library library = nullptr;

	FaceTable()
	{
		const char *candidates[Fonts::FileCount][3] = {
			{"nanum/NanumBarunGothic.ttf", "nanum/NanumGothic.ttf", "dejavu/DejaVuSans.ttf"},
			{"nanum/NanumBarunGothicBold.ttf", "nanum/NanumGothicBold.ttf", "dejavu/DejaVuSans-Bold.ttf"},
			{"nanum/NanumMyeongjoBold.ttf", "nanum/NanumMyeongjo.ttf", "dejavu/DejaVuSerif-Bold.ttf"},
			{"wqy/wqy-microhei.ttc", "dejavu/DejaVuSans.ttf", "nanum/NanumGothic.ttf"},
		};
		int missing = 0;
		FT_Init_FreeType(&library);
		for (int i = 0; i < Fonts::FileCount; ++i)
		{
			for (const char *name : candidates[i])
				if (std::string path = std::string("/usr/share/fonts/truetype/") + name;
					!faces[i].face && std::filesystem::exists(path) && library)
				{
					if (FT_New_Face(library, path.c_str(), 0, &faces[i].face) != 0)
						faces[i].face = nullptr;
					else
						faces[i].file = {path, 0};
				}
			if (faces[i].face)
				faces[i].unit = 1.0f / static_cast<float>(faces[i].face->units_per_EM);
			else
				++missing;
		}
		if (missing > 0)
			LogWarning(
				"[Fonts] {} of {} fonts are not installed (packages fonts-nanum and fonts-wqy-microhei): letters "
				"that no other font has are guessed",
				missing, Fonts::FileCount);
	}

	const Page &PageOf(Font font, char32_t code)
	{
		auto &place = pages[static_cast<int>(font)][code >> 8];
		if (const Page *known = place.load(std::memory_order_acquire))
			return *known;
		std::lock_guard lock(filling);
		if (!place.load())
			place.store(Fill(font, code >> 8), std::memory_order_release);
		return *place.load();
	}

	Page *Fill(Font font, char32_t number)
	{
		const int order[] = {static_cast<int>(font), Fonts::FileCount - 1, 0, 1};
		Page *page = new Page;
		for (unsigned i = 0; i < 256; ++i)
		{
			const char32_t code = number << 8 | i;
			page->file[i] = static_cast<unsigned char>(font);
			page->advance[i] = code < 0x1100 ? 0.55f : 0.92f;
			for (const int file : order)
			{
				const Face &face = faces[static_cast<std::size_t>(file)];
				const FT_UInt glyph = face.face ? FT_Get_Char_Index(face.face, code) : 0;
				FT_Fixed advance = 0;
				if (glyph == 0 || FT_Get_Advance(face.face, glyph, FT_LOAD_NO_SCALE, &advance) != 0)
					continue;
				page->file[i] = static_cast<unsigned char>(file);
				page->advance[i] = static_cast<float>(advance) * face.unit;
				break;
			}
		}
		return page;
	}
};

FaceTable &Table()
{
	static FaceTable &table = *new FaceTable; // also for what ends after the statics
	return table;
}

char32_t Known(char32_t code)
{
	return code < 0x110000 ? code : 0xFFFD;
}

}

float Fonts::Advance(Font font, char32_t code)
{
	code = Known(code);
	return Table().PageOf(font, code).advance[code & 255];
}

float Fonts::BaseLine(Font font)
{
	const Face &face = Table().faces[static_cast<std::size_t>(font)];
	return face.face ? static_cast<float>(face.face->ascender + face.face->descender) * face.unit / 2.0f : 0.35f;
}

const Fonts::File &Fonts::FileAt(int index)
{
	return Table().faces[static_cast<std::size_t>(index)].file;
}

int Fonts::FileFor(Font font, char32_t code)
{
	code = Known(code);
	return Table().PageOf(font, code).file[code & 255];
}

}
