/*
 * Supplies glyph widths and baseline positions for text layout, read from font files through
 * FreeType. The public functions go to one process-wide table, created at the first call, whose
 * constructor opens the fonts. Widths come in pages of 256 code points, built the first time one
 * of their characters is asked for and kept from then on. Advance and FileFor read the same page,
 * so the width used for layout belongs to the file named for painting.
 */
#include "engine/ui/text/Font.h"

#include <algorithm>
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

// Advance and source font file of 256 consecutive code points.
struct Page
{
	std::array<float, 256> advance{};
	std::array<unsigned char, 256> file{};
};

// Glyph metrics for all of Unicode, in lazily built pages. Built pages are immutable and are read without locking.
struct FaceTable
{
	std::array<Face, Fonts::FileCount> faces;
	// Indexed by Font, then by code / 256. Unicode ends at 0x10FFFF, and 0x110000 / 256 gives the
	// 0x1100 pages. Larger codes would index past the end, so callers pass them through Sanitize
	// first.
	std::array<std::array<std::atomic<Page *>, 0x1100>, 3> pages{};
	std::mutex mutex; // FreeType faces are not thread-safe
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
					// The first candidate that opens wins, as the loop condition skips the rest
					// once a face is set. After a failure the null face lets the next candidate be
					// tried.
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
			LogWarning("[Fonts] {} of {} fonts are not installed (packages fonts-nanum and fonts-wqy-microhei): widths "
					   "of missing glyphs are estimated",
					   missing, Fonts::FileCount);
	}

	const Page &PageOf(Font font, char32_t code)
	{
		auto &slot = pages[static_cast<int>(font)][code >> 8];
		if (const Page *cached = slot.load(std::memory_order_acquire))
			return *cached;
		std::lock_guard lock(mutex);
		// Another thread may have built the page while this one waited for the lock. The release
		// store pairs with the acquire load above, so whoever sees the pointer also sees the
		// finished page.
		if (!slot.load())
			slot.store(BuildPage(font, code >> 8), std::memory_order_release);
		return *slot.load();
	}

	// Call with the mutex held: loading a glyph changes the shared face.
	Page *BuildPage(Font font, char32_t number)
	{
		Page *page = new Page;
		for (unsigned i = 0; i < 256; ++i)
		{
			const char32_t code = number << 8 | i;
			// The requested font comes first, then the fallback, body and bold fonts; the first
			// with a glyph ends the search.
			int order[] = {static_cast<int>(font), Fonts::FileCount - 1, 0, 1};
			if (code >= 0xC0 && code < 0x530) // Korean fonts have "ß", "ł" and "ж" as wide as a syllable
				std::swap(order[0], order[1]);
			page->file[i] = static_cast<unsigned char>(font);
			// Estimate that remains if no file has the glyph.
			page->advance[i] = code < 0x1100 ? 0.55f : 0.92f;
			for (const int file : order)
			{
				const Face &face = faces[static_cast<std::size_t>(file)];
				const FT_UInt glyph = face.face ? FT_Get_Char_Index(face.face, code) : 0;
				FT_Fixed advance = 0;
				if (glyph == 0 || FT_Get_Advance(face.face, glyph, FT_LOAD_NO_SCALE, &advance) != 0)
					continue;
				// Korean fonts leave half a space behind the apostrophe, which would split "don’t".
				if (code == U'’' && FT_Load_Glyph(face.face, glyph, FT_LOAD_NO_SCALE) == 0)
				{
					const FT_Glyph_Metrics &metrics = face.face->glyph->metrics;
					// Makes the right margin equal to the left one: a bearing of 60 and a width of
					// 100 give at most 220 units.
					advance = std::min(advance, 2 * metrics.horiBearingX + metrics.width);
				}
				page->file[i] = static_cast<unsigned char>(file);
				// Unscaled advances are in font units: 920 units at 1000 per em become 0.92.
				page->advance[i] = static_cast<float>(advance) * face.unit;
				break;
			}
		}
		return page;
	}
};

FaceTable &Table()
{
	static FaceTable &table = *new FaceTable; // leaked, so that static destructors can use it
	return table;
}

char32_t Sanitize(char32_t code)
{
	return code < 0x110000 ? code : 0xFFFD;
}

}

float Fonts::Advance(Font font, char32_t code)
{
	code = Sanitize(code);
	return Table().PageOf(font, code).advance[code & 255];
}

float Fonts::BaselineOffset(Font font)
{
	const Face &face = Table().faces[static_cast<std::size_t>(font)];
	// The descender is negative in FreeType, so 800 and -200 at 1000 units per em put the baseline
	// 0.3 below the centre.
	return face.face ? static_cast<float>(face.face->ascender + face.face->descender) * face.unit / 2.0f : 0.35f;
}

const Fonts::File &Fonts::FileAt(int index)
{
	return Table().faces[static_cast<std::size_t>(index)].file;
}

int Fonts::FileFor(Font font, char32_t code)
{
	code = Sanitize(code);
	return Table().PageOf(font, code).file[code & 255];
}

}
