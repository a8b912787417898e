#pragma once

#include <map>
#include <memory>
#include <vector>

#include <Ogre.h>

#include "engine/client/ui/GlyphAtlas.h"
#include "engine/client/ui/PictureAtlas.h"
#include "engine/ui/paint/Painter.h"

namespace Talvaro
{

class Graphics;

// Draws the windows above everything that the cameras see. All is made of rectangles: shapes are computed by a shader
// from sizes in their corners; letters, symbols and pictures lie on sheets.
class ScreenPainter : public Painter, private Ogre::RenderQueueListener
{
public:
	ScreenPainter(Application &app, Graphics &graphics, SceneView *view, float scale);
	~ScreenPainter() override;

	void SetScale(float value); // everything is painted anew

	void Box(const Area &area, const BoxStyle &style) override;
	void Symbol(const SymbolShape &symbol, const Area &area, Color color, float outline) override;
	void Draw(const Picture &picture, const Area &area, Color tint, const Area &part, float degrees) override;
	void Line(std::span<const Letter> letters, float x, float y, Font font, float size, float outline) override;
	bool Keep(int canvas) override;
	void Show(int canvas, int order, float x, float y, float canvasOpacity) override;
	void Drop(int canvas) override;
	bool MustRepaint() override { return std::exchange(mustRepaint, false); }

	std::size_t DrawCalls() const;

private:
	struct Corner;
	class Drawing;
	struct List // quads that are drawn in one go
	{
		Ogre::MaterialPtr material;
		std::vector<Corner> corners;
	};
	struct Canvas
	{
		int order = 0;
		Ogre::Vector4 place{0.0f, 0.0f, 1.0f, 0.0f}; // x, y and opacity
		std::vector<std::unique_ptr<Drawing>> drawings;
	};

	float Snap(float length) const { return std::round(length * scale); }
	void Add(const Ogre::MaterialPtr &material, const Corner &corner, const Color &bottomFill, const Area &at,
			 const Area &source, const Area &part, float degrees = 0.0f);
	void AddGlyph(const GlyphSheet::Glyph &glyph, float x, float y, const Color &color);
	const Ogre::MaterialPtr &MaterialOf(const Ogre::TexturePtr &texture);
	void DropAll();
	void preRenderQueues() override;

	Graphics &graphics;
	float scale;
	Ogre::SceneManager *scene;
	Ogre::MaterialPtr shapes, letters;
	std::map<Ogre::TexturePtr, Ogre::MaterialPtr> pictureMaterials;
	std::unique_ptr<GlyphSheet> glyphs;
	PictureSheet pictures;
	std::vector<List> lists;
	// For each square of the screen the highest list that covers it, and one more: 0 is none.
	std::vector<std::uint16_t> covered;
	int coveredTo = 0; // rows that are in use
	std::map<int, Canvas> canvases;
	std::vector<Canvas *> sorted;
	bool mustSort = true, mustRepaint = false;
	Ogre::HardwareIndexBufferSharedPtr order; // of the corners of any number of quads
	std::size_t orderedQuads = 0;
};

}
