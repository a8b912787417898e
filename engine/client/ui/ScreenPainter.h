#pragma once

#include <deque>
#include <map>
#include <memory>
#include <vector>

#include <Ogre.h>

#include "engine/client/ui/BatchOrder.h"
#include "engine/client/ui/GlyphAtlas.h"
#include "engine/client/ui/PictureAtlas.h"
#include "engine/ui/paint/Painter.h"

namespace Talvaro
{

class Graphics;

// Renders the UI on top of all camera viewports as batched quads. Boxes are evaluated in the shader as signed distance
// fields; glyphs, symbols and pictures come from texture atlases.
class ScreenPainter : public Painter, private Ogre::RenderQueueListener
{
public:
	ScreenPainter(Application &app, Graphics &graphics, SceneView *view, float scale);
	~ScreenPainter() override;

	void SetScale(float value); // drops all layers

	void DrawBox(const UiRect &area, const BoxStyle &style) override;
	void DrawSymbol(const SymbolShape &symbol, const UiRect &area, Color color, float outline) override;
	void DrawPicture(const Picture &picture, const UiRect &area, Color tint, const UiRect &uv, float degrees) override;
	void DrawTextLine(std::span<const PositionedGlyph> line, float x, float y, Font font, float size,
					  float outline) override;
	bool CommitLayer(int layer) override;
	void ShowLayer(int layer, int order, float x, float y, float layerOpacity) override;
	void DropLayer(int layer) override;
	bool NeedsFullRepaint() override { return std::exchange(needsFullRepaint, false); }

private:
	struct Vertex;
	class DrawCall;
	class QuadMesh;
	struct Batch // quads that share a draw call
	{
		Ogre::MaterialPtr material;
		std::vector<Vertex> vertices;
		UiRect bounds;
	};
	struct Layer
	{
		int order = 0;
		Ogre::Vector4 placement{0.0f, 0.0f, 1.0f, 0.0f}; // x, y and opacity
		std::vector<Batch> batches;                      // of a small layer
		std::unique_ptr<QuadMesh> mesh;                  // of a large one
		bool hasChanged = true;                          // since its run was copied
	};
	struct SharedBatch
	{
		std::size_t index; // of the draw call
		const Batch *batch;
		const Layer *layer;
	};
	struct Run
	{
		std::vector<const Layer *> layers;
		std::unique_ptr<QuadMesh> mesh;
	};

	float Snap(float length) const { return std::round(length * scale); }
	void AddQuad(const Ogre::MaterialPtr &material, const Vertex &vertex, const Color &bottomFill, const UiRect &at,
				 const UiRect &source, const UiRect &part, float degrees = 0.0f);
	void AddGlyph(const GlyphAtlas::Glyph &glyph, float x, float y, const Color &color);
	std::vector<Vertex> TakeVertices(); // empty
	void ReturnVertices(std::vector<Vertex> vertices);
	const Ogre::MaterialPtr &MaterialOf(const Ogre::TexturePtr &texture);
	void DropAll();
	const Ogre::HardwareIndexBufferSharedPtr &QuadIndices(std::size_t quads); // for at least so many quads
	void ArrangeDrawCalls();
	void CopyLayers(Run &run);
	void preRenderQueues() override;

	Graphics &graphics;
	float scale;
	Ogre::SceneManager *scene;
	Ogre::MaterialPtr shapeMaterial, glyphMaterial;
	std::map<Ogre::TexturePtr, Ogre::MaterialPtr> pictureMaterials;
	std::unique_ptr<GlyphAtlas> glyphs;
	PictureAtlas pictures;
	std::vector<Batch> batches; // of the layer that is being painted
	std::vector<std::vector<Vertex>> spareVertices; // their memory, kept for the next layers
	BatchOrder batchOrder;
	std::map<int, Layer> layers;
	std::vector<Layer *> sorted;
	bool needsSort = true, needsFullRepaint = false;

	// Nameplates and combat numbers move in every frame and come by the hundred. So small layers without a large one in
	// between share their draw calls, and are copied into one mesh whenever any of them has changed.
	std::vector<Run> runs;
	std::vector<const Layer *> nextRun;
	BatchOrder sharedOrder;
	std::vector<SharedBatch> sharedBatches;
	std::vector<DrawCall *> drawCalls; // of all visible layers
	bool areDrawCallsStale = true;

	Ogre::HardwareIndexBufferSharedPtr quadIndices; // shared by all meshes
	std::size_t indexedQuads = 0;
};

}
