#include "engine/client/ui/ScreenPainter.h"

#include <algorithm>
#include <cmath>

#include "engine/client/window/Graphics.h"

namespace Talvaro
{

namespace
{

constexpr Color outlineColor{0x12 / 255.0f, 0x18 / 255.0f, 0x17 / 255.0f, 1.0f}; // around text over the scene
constexpr std::size_t smallLayerVertices = 4 * 100;                              // a larger layer has a mesh of its own

using Bytes = std::array<std::uint8_t, 4>;

std::uint8_t ToByte(float value)
{
	return static_cast<std::uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255.0f + 0.5f);
}

Bytes ToBytes(const Color &color, float opacity = 1.0f)
{
	return {ToByte(color.r), ToByte(color.g), ToByte(color.b), ToByte(color.a * opacity)};
}

// The smallest rectangle that contains both.
UiRect Union(const UiRect &a, const UiRect &b)
{
	const float left = std::min(a.x, b.x), top = std::min(a.y, b.y);
	return {left, top, std::max(a.Right(), b.Right()) - left, std::max(a.Bottom(), b.Bottom()) - top};
}

}

// The vertex format of Windows.glsl.
struct ScreenPainter::Vertex
{
	float x = 0.0f, y = 0.0f, u = 0.0f, v = 0.0f; // u, v: offset from a shape's centre, or texel coordinates
	float halfWidth = 0.0f, halfHeight = 0.0f, border = 0.0f, soft = 1.0f;
	Bytes fill{}, edge{}, light{}, radii{};
	std::uint8_t weave = 0, notch = 0, bold = 0, opacity = 255;
};

class ScreenPainter::DrawCall : public Ogre::Renderable
{
public:
	DrawCall(const Ogre::MaterialPtr &material, Ogre::VertexData &vertexData, std::size_t firstQuad, std::size_t quads)
		: material(material), vertexData(vertexData)
	{
		indexData.indexStart = firstQuad * 6;
		indexData.indexCount = quads * 6;
	}

	const Ogre::MaterialPtr &getMaterial() const override { return material; }
	void getRenderOperation(Ogre::RenderOperation &operation) override
	{
		operation.vertexData = &vertexData;
		operation.indexData = &indexData;
		operation.useIndexes = true;
		operation.operationType = Ogre::RenderOperation::OT_TRIANGLE_LIST;
	}
	void getWorldTransforms(Ogre::Matrix4 *matrix) const override { *matrix = Ogre::Matrix4::IDENTITY; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *) const override { return 0.0f; }
	const Ogre::LightList &getLights() const override { return noLights; }

	Ogre::IndexData indexData;

private:
	Ogre::MaterialPtr material;
	Ogre::VertexData &vertexData;
	Ogre::LightList noLights;
};

// A vertex buffer of quads, with a draw call for each batch.
class ScreenPainter::QuadMesh
{
public:
	explicit QuadMesh(Ogre::HardwareBuffer::Usage usage) : usage(usage)
	{
		using namespace Ogre;
		VertexDeclaration &declaration = *vertexData.vertexDeclaration;
		declaration.addElement(0, 0, VET_FLOAT4, VES_POSITION);
		declaration.addElement(0, 16, VET_FLOAT4, VES_TEXTURE_COORDINATES, 0);
		for (unsigned short i = 1; i < 6; ++i)
			declaration.addElement(0, 28u + i * 4u, VET_UBYTE4_NORM, VES_TEXTURE_COORDINATES, i);
	}

	void Clear()
	{
		vertices.clear();
		drawCalls.clear();
		batchStart = 0;
	}
	// Makes a draw call of the vertices that were added since the last one.
	DrawCall &EndBatch(const Ogre::MaterialPtr &material)
	{
		const std::size_t start = std::exchange(batchStart, vertices.size());
		return drawCalls.emplace_back(material, vertexData, start / 4, (vertices.size() - start) / 4);
	}
	void Upload(const Ogre::HardwareIndexBufferSharedPtr &quadIndices)
	{
		if (vertices.size() > vertexData.vertexCount)
		{
			// The shared mesh grows by a few quads in many frames.
			vertexData.vertexCount = std::max(vertices.size(), 2 * vertexData.vertexCount);
			vertexData.vertexBufferBinding->setBinding(
				0, Ogre::HardwareBufferManager::getSingleton().createVertexBuffer(sizeof(Vertex),
																				  vertexData.vertexCount, usage));
		}
		if (!vertices.empty())
			vertexData.vertexBufferBinding->getBuffer(0)->writeData(0, vertices.size() * sizeof(Vertex),
																	vertices.data(), true);
		for (DrawCall &drawCall : drawCalls)
			drawCall.indexData.indexBuffer = quadIndices;
	}

	std::vector<Vertex> vertices;
	std::deque<DrawCall> drawCalls;

private:
	Ogre::HardwareBuffer::Usage usage;
	Ogre::VertexData vertexData;
	std::size_t batchStart = 0;
};

ScreenPainter::ScreenPainter(Application &app, Graphics &graphics, SceneView *view, float scale)
	: graphics(graphics), scale(scale), scene(Ogre::Root::getSingleton().createSceneManager()),
	  shapeMaterial(Ogre::MaterialManager::getSingleton().getByName("WindowShapes")),
	  glyphMaterial(Ogre::MaterialManager::getSingleton().getByName("WindowGlyphs")), pictures(app, view)
{
	Ogre::Camera *camera = scene->createCamera("Windows");
	scene->getRootSceneNode()->attachObject(camera);
	Ogre::Viewport *port = graphics.Window().addViewport(camera, Graphics::UiZOrder);
	port->setClearEveryFrame(false);
	port->setShadowsEnabled(false);
	port->setSkiesEnabled(false);
	scene->addRenderQueueListener(this);
	SetScale(scale);
}

ScreenPainter::~ScreenPainter()
{
	scene->removeRenderQueueListener(this);
	graphics.Window().removeViewport(Graphics::UiZOrder);
	Ogre::Root::getSingleton().destroySceneManager(scene);
}

void ScreenPainter::SetScale(float value)
{
	if (glyphs && value == scale)
		return;
	scale = value;
	DropAll();
	glyphs.reset(); // its texture's name is free again
	glyphs = std::make_unique<GlyphAtlas>(scale);
}

void ScreenPainter::DropAll()
{
	layers.clear();
	areDrawCallsStale = needsSort = needsFullRepaint = true;
}

const Ogre::MaterialPtr &ScreenPainter::MaterialOf(const Ogre::TexturePtr &texture)
{
	Ogre::MaterialPtr &material = pictureMaterials[texture];
	if (!material)
	{
		material = Ogre::MaterialManager::getSingleton().getByName("WindowPictures");
		if (material)
		{
			material =
				material->clone("WindowPictures " + texture->getName() + std::to_string(pictureMaterials.size()));
			material->getTechnique(0)->getPass(0)->getTextureUnitState(0)->setTexture(texture);
		}
	}
	return material;
}

// Adds the quad `at` with texture coordinates `source`, clipped to `clip` and `part`. The arguments are in display
// pixels.
void ScreenPainter::AddQuad(const Ogre::MaterialPtr &material, const Vertex &vertex, const Color &bottomFill,
							const UiRect &at, const UiRect &source, const UiRect &part, float degrees)
{
	if (!material)
		return;
	const float left = std::max({at.x, part.x, Snap(clip.x)}), top = std::max({at.y, part.y, Snap(clip.y)});
	const float right = std::min({at.x + at.w, part.x + part.w, Snap(clip.x + clip.w)});
	const float bottom = std::min({at.y + at.h, part.y + part.h, Snap(clip.y + clip.h)});
	if (!(left < right && top < bottom) || right < -4000.0f || bottom < -4000.0f || left > 16000.0f || top > 16000.0f)
		return;

	const float margin = degrees != 0.0f ? std::hypot(right - left, bottom - top) / 2.0f : 0.0f;
	const UiRect bounds{left - margin, top - margin, right - left + 2.0f * margin, bottom - top + 2.0f * margin};
	const std::size_t index = batchOrder.Add(material.get(), bounds);
	if (index == batches.size())
		batches.push_back({material, TakeVertices(), bounds});
	Batch &batch = batches[index];
	batch.bounds = Union(batch.bounds, bounds);

	const Bytes low = ToBytes(bottomFill);
	const float radians = degrees * 3.14159265f / 180.0f, sine = std::sin(radians), cosine = std::cos(radians);
	const float centerX = (left + right) / 2.0f, centerY = (top + bottom) / 2.0f;
	for (int i = 0; i < 4; ++i)
	{
		Vertex c = vertex;
		c.x = i % 2 ? right : left;
		c.y = i / 2 ? bottom : top;
		const float down = (c.y - at.y) / at.h;
		c.u = source.x + source.w * (c.x - at.x) / at.w;
		c.v = source.y + source.h * down;
		for (std::size_t channel = 0; channel < 4; ++channel)
			c.fill[channel] = static_cast<std::uint8_t>(
				static_cast<float>(c.fill[channel]) + static_cast<float>(low[channel] - c.fill[channel]) * down + 0.5f);
		if (opacity < 1.0f)
			for (Bytes *bytes : {&c.fill, &c.edge, &c.light})
				(*bytes)[3] = static_cast<std::uint8_t>(static_cast<float>((*bytes)[3]) * opacity);
		if (degrees != 0.0f)
		{
			const float x = c.x - centerX, y = c.y - centerY;
			c.x = centerX + x * cosine - y * sine;
			c.y = centerY + x * sine + y * cosine;
		}
		batch.vertices.push_back(c);
	}
}

void ScreenPainter::DrawBox(const UiRect &area, const BoxStyle &style)
{
	const float left = Snap(area.x), right = Snap(area.x + area.w), top = Snap(area.y), bottom = Snap(area.y + area.h);
	const float w = right - left, h = bottom - top, round = std::round(style.radii[0] * scale);
	if (w <= 0.0f || h <= 0.0f)
		return;
	Vertex vertex;
	vertex.halfWidth = w / 2.0f;
	vertex.halfHeight = h / 2.0f;
	const auto radius = [&](float requested) {
		return static_cast<std::uint8_t>(std::min({255.0f, requested, w / 2.0f, h / 2.0f}));
	};
	if (style.shadow > 0.0f)
	{
		const float blur = Snap(style.shadowBlur), wide = w + blur * 2.0f, high = h + blur * 2.0f;
		const Color black{0.0f, 0.0f, 0.0f, style.shadow};
		vertex.fill = ToBytes(black);
		vertex.soft = blur * 2.0f;
		vertex.radii.fill(radius(round + blur * 0.8f));
		const UiRect pixels{left - blur, top - blur + Snap(style.shadowOffset), wide, high};
		const UiRect source{wide / -2.0f, high / -2.0f, wide, high};
		const auto add = [&](const UiRect &part) { AddQuad(shapeMaterial, vertex, black, pixels, source, part); };
		// The box may be translucent, so the shadow is drawn only around it and in its rounded corners.
		add({pixels.x, pixels.y, wide, top - pixels.y});
		add({pixels.x, bottom, wide, high});
		add({pixels.x, top, left - pixels.x, h});
		add({right, top, blur * 2.0f, h});
		if (round > 0.0f)
			for (const float x : {left, right - round})
			{
				add({x, top, round, round});
				add({x, bottom - round, round, round});
			}
	}
	for (std::size_t i = 0; i < 4; ++i)
		vertex.radii[i] = radius(style.radii[i] * scale);
	vertex.fill = ToBytes(style.top);
	vertex.edge = ToBytes(style.edge);
	vertex.light = ToBytes(style.light);
	vertex.soft = 1.0f;
	vertex.border = style.edge.a > 0.0f ? std::max(1.0f, Snap(style.border)) : 0.0f;
	vertex.weave = style.isWoven ? static_cast<std::uint8_t>(std::max(1.0f, Snap(1.0f))) : 0;
	vertex.notch = static_cast<std::uint8_t>(Snap(style.notch));
	AddQuad(shapeMaterial, vertex, style.bottom, {left, top, w, h}, {w / -2.0f, h / -2.0f, w, h}, {left, top, w, h});
}

void ScreenPainter::AddGlyph(const GlyphAtlas::Glyph &glyph, float x, float y, const Color &color)
{
	if (glyph.w <= 0)
		return;
	const UiRect source{static_cast<float>(glyph.x), static_cast<float>(glyph.y), static_cast<float>(glyph.w),
						static_cast<float>(glyph.h)};
	const UiRect pixels{std::floor(x) + static_cast<float>(glyph.left), y - static_cast<float>(glyph.top), source.w,
						source.h};
	Vertex vertex;
	vertex.fill = ToBytes(color);
	vertex.bold = ToByte((color.r * 2.0f + color.g * 5.0f + color.b) / 8.0f); // light glyphs look thinner
	AddQuad(glyphMaterial, vertex, color, pixels, source, pixels);
}

void ScreenPainter::DrawSymbol(const SymbolShape &symbol, const UiRect &area, Color color, float outline)
{
	const float size = std::min(area.w, area.h);
	const float x = Snap(area.x + (area.w - size) / 2.0f), y = Snap(area.y + (area.h - size) / 2.0f);
	if (outline > 0.0f)
		AddGlyph(glyphs->GetSymbol(symbol, size, outline), x, y,
				 {outlineColor.r, outlineColor.g, outlineColor.b, color.a});
	AddGlyph(glyphs->GetSymbol(symbol, size, 0.0f), x, y, color);
}

void ScreenPainter::DrawPicture(const Picture &picture, const UiRect &area, Color tint, const UiRect &uv, float degrees)
{
	if (uv.w <= 0.0f || uv.h <= 0.0f)
		return;
	const float x = Snap(area.x), y = Snap(area.y);
	const UiRect pixels{x, y, Snap(area.x + area.w) - x, Snap(area.y + area.h) - y};
	const PictureAtlas::Region found = pictures.Find(picture, static_cast<int>(std::lround(area.w * scale / uv.w)),
													 static_cast<int>(std::lround(area.h * scale / uv.h)));
	if (pictures.WasEvicted())
		needsFullRepaint = true;
	if (!found.texture || pixels.w <= 0.0f || pixels.h <= 0.0f)
		return;
	Vertex vertex;
	vertex.fill = ToBytes(tint);
	const UiRect source{found.x + uv.x * found.w, found.y + uv.y * found.h, uv.w * found.w, uv.h * found.h};
	AddQuad(MaterialOf(found.texture), vertex, tint, pixels, source, pixels, degrees);
}

void ScreenPainter::DrawTextLine(std::span<const PositionedGlyph> line, float x, float y, Font font, float size,
								 float outline)
{
	const float baseline = Snap(y);
	for (int pass = outline > 0.0f ? 0 : 1; pass < 2; ++pass) // outlines first, then glyphs
		for (const PositionedGlyph &glyph : line)
		{
			if (glyph.code <= ' ')
				continue;
			const float penX = (x + glyph.x) * scale;
			// Quarter-pixel positioning. Hangul is exempt: its glyphs are wide, and four variants of each would fill
			// the atlas.
			const int subpixel = glyph.code < 0x1100 ? static_cast<int>((penX - std::floor(penX)) * 4.0f) : 0;
			const Color color =
				pass == 0 ? Color{outlineColor.r, outlineColor.g, outlineColor.b, glyph.color.a} : glyph.color;
			AddGlyph(glyphs->GetCharacter(glyph.code, font, size, pass == 0 ? outline : 0.0f, subpixel), penX, baseline,
					 color);
		}
}

std::vector<ScreenPainter::Vertex> ScreenPainter::TakeVertices()
{
	if (spareVertices.empty())
		return {};
	std::vector<Vertex> taken = std::move(spareVertices.back());
	spareVertices.pop_back();
	return taken;
}

void ScreenPainter::ReturnVertices(std::vector<Vertex> vertices)
{
	vertices.clear();
	spareVertices.push_back(std::move(vertices));
}

bool ScreenPainter::CommitLayer(int id)
{
	Layer &layer = layers[id];
	layer.mesh.reset();
	layer.batches.clear();
	std::size_t vertexCount = 0;
	for (const Batch &batch : batches)
		vertexCount += batch.vertices.size();
	if (vertexCount > smallLayerVertices)
	{
		layer.mesh = std::make_unique<QuadMesh>(Ogre::HBU_GPU_ONLY);
		std::vector<Vertex> &all = layer.mesh->vertices;
		all = TakeVertices();
		all.reserve(vertexCount);
		for (const Batch &batch : batches)
		{
			all.insert(all.end(), batch.vertices.begin(), batch.vertices.end());
			layer.mesh->EndBatch(batch.material);
		}
		layer.mesh->Upload(QuadIndices(vertexCount / 4));
		ReturnVertices(std::move(all));
	}
	else
		layer.batches = batches; // a copy takes only the memory that it needs
	for (Batch &batch : batches)
		ReturnVertices(std::move(batch.vertices));
	batches.clear();
	batchOrder.Clear();
	layer.hasChanged = areDrawCallsStale = needsSort = true;
	const bool isValid = glyphs->Upload() && !needsFullRepaint;
	if (glyphMaterial) // the atlas may have grown
		glyphMaterial->getTechnique(0)->getPass(0)->getTextureUnitState(0)->setTexture(glyphs->Texture());
	if (isValid)
		return true;
	DropAll();
	needsFullRepaint = false; // reported by the return value instead
	return false;
}

void ScreenPainter::ShowLayer(int id, int sortOrder, float x, float y, float layerOpacity)
{
	const auto found = layers.find(id);
	if (found == layers.end())
		return;
	Layer &layer = found->second;
	needsSort |= std::exchange(layer.order, sortOrder) != sortOrder;
	layer.placement = {Snap(x), Snap(y), layerOpacity, 0.0f};
	layer.hasChanged = areDrawCallsStale = true;
}

void ScreenPainter::DropLayer(int layer)
{
	layers.erase(layer);
	areDrawCallsStale = needsSort = true;
}

const Ogre::HardwareIndexBufferSharedPtr &ScreenPainter::QuadIndices(std::size_t quads)
{
	if (quads > indexedQuads)
	{
		indexedQuads = std::max<std::size_t>(quads * 2, 4096);
		std::vector<std::uint32_t> indices;
		indices.reserve(indexedQuads * 6);
		for (std::uint32_t quad = 0; quad < indexedQuads; ++quad)
			for (const std::uint32_t offset : {0, 1, 2, 2, 1, 3})
				indices.push_back(quad * 4 + offset);
		quadIndices = Ogre::HardwareBufferManager::getSingleton().createIndexBuffer(Ogre::HardwareIndexBuffer::IT_32BIT,
																					indices.size(), Ogre::HBU_GPU_ONLY);
		quadIndices->writeData(0, indices.size() * 4, indices.data());
	}
	return quadIndices;
}

void ScreenPainter::CopyLayers(Run &run)
{
	for (const Layer *layer : run.layers)
		for (const Batch &batch : layer->batches)
			sharedBatches.push_back(
				{sharedOrder.Add(batch.material.get(), batch.bounds.Translated(layer->placement.x, layer->placement.y)),
				 &batch, layer});
	std::ranges::stable_sort(sharedBatches, {}, &SharedBatch::index);
	run.mesh->Clear();
	for (auto part = sharedBatches.begin(); part != sharedBatches.end(); ++part)
	{
		for (Vertex vertex : part->batch->vertices)
		{
			vertex.x += part->layer->placement.x;
			vertex.y += part->layer->placement.y;
			vertex.opacity = ToByte(part->layer->placement.z);
			run.mesh->vertices.push_back(vertex);
		}
		if (part + 1 != sharedBatches.end() && part[1].index == part->index)
			continue;
		// The vertices are in place already.
		run.mesh->EndBatch(part->batch->material).setCustomParameter(0, {0.0f, 0.0f, 1.0f, 0.0f});
	}
	run.mesh->Upload(QuadIndices(run.mesh->vertices.size() / 4));
	sharedBatches.clear();
	sharedOrder.Clear();
}

void ScreenPainter::ArrangeDrawCalls()
{
	if (std::exchange(needsSort, false))
	{
		sorted.clear();
		for (auto &[id, layer] : layers)
			sorted.push_back(&layer);
		std::ranges::stable_sort(sorted, {}, &Layer::order);
	}
	drawCalls.clear();
	std::size_t runCount = 0;
	const auto endRun = [&]
	{
		if (nextRun.empty())
			return;
		if (runCount == runs.size())
			runs.push_back({{}, std::make_unique<QuadMesh>(Ogre::HBU_CPU_TO_GPU)});
		Run &run = runs[runCount++];
		if (run.layers != nextRun || std::ranges::any_of(nextRun, &Layer::hasChanged))
		{
			run.layers = nextRun;
			CopyLayers(run);
		}
		for (DrawCall &drawCall : run.mesh->drawCalls)
			drawCalls.push_back(&drawCall);
		nextRun.clear();
	};
	for (const Layer *layer : sorted)
	{
		if (layer->placement.z <= 0.0f)
			continue;
		if (!layer->mesh)
		{
			nextRun.push_back(layer);
			continue;
		}
		endRun();
		for (DrawCall &drawCall : layer->mesh->drawCalls)
		{
			drawCall.setCustomParameter(0, layer->placement);
			drawCalls.push_back(&drawCall);
		}
	}
	endRun();
	for (; runCount < runs.size(); ++runCount)
		runs[runCount].layers.clear(); // their changes are no longer followed
	for (Layer *layer : sorted)
		layer->hasChanged = false;
}

void ScreenPainter::preRenderQueues()
{
	if (std::exchange(areDrawCallsStale, false))
		ArrangeDrawCalls();
	unsigned short priority = 0;
	for (DrawCall *drawCall : drawCalls)
		scene->getRenderQueue()->addRenderable(drawCall, Ogre::RENDER_QUEUE_OVERLAY, priority++);
}

}
