#include "engine/client/ui/ScreenPainter.h"

#include <algorithm>
#include <cmath>

#include "engine/client/window/Graphics.h"

namespace Talvaro
{

namespace
{

constexpr Color dark{0x12 / 255.0f, 0x18 / 255.0f, 0x17 / 255.0f, 1.0f}; // round texts over the world
constexpr int squares = 512;                                             // of 8 by 8 pixels, both ways

using Bytes = std::array<std::uint8_t, 4>;

std::uint8_t ToByte(float value)
{
	return static_cast<std::uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255.0f + 0.5f);
}

Bytes ToBytes(const Color &color, float opacity = 1.0f)
{
	return {ToByte(color.r), ToByte(color.g), ToByte(color.b), ToByte(color.a * opacity)};
}

}

// One corner of a quad, as Windows.glsl reads it.
struct ScreenPainter::Corner
{
	float x = 0.0f, y = 0.0f, u = 0.0f, v = 0.0f; // u and v: from the middle of a shape, or a place in a texture
	float halfWidth = 0.0f, halfHeight = 0.0f, border = 0.0f, soft = 1.0f;
	Bytes fill{}, edge{}, light{}, radii{};
	std::uint8_t weave = 0, notch = 0, bold = 0, unused = 0;
};

// One draw call.
class ScreenPainter::Drawing : public Ogre::SimpleRenderable
{
public:
	Drawing(const List &list, const Ogre::HardwareIndexBufferSharedPtr &order)
	{
		using namespace Ogre;
		VertexDeclaration &form = *vertices.vertexDeclaration;
		form.addElement(0, 0, VET_FLOAT4, VES_POSITION);
		form.addElement(0, 16, VET_FLOAT4, VES_TEXTURE_COORDINATES, 0);
		for (unsigned short i = 1; i < 6; ++i)
			form.addElement(0, 28u + i * 4u, VET_UBYTE4_NORM, VES_TEXTURE_COORDINATES, i);
		const auto buffer =
			HardwareBufferManager::getSingleton().createVertexBuffer(sizeof(Corner), list.corners.size(), HBU_GPU_ONLY);
		buffer->writeData(0, buffer->getSizeInBytes(), list.corners.data());
		vertices.vertexBufferBinding->setBinding(0, buffer);
		vertices.vertexCount = list.corners.size();
		indexes.indexBuffer = order;
		indexes.indexCount = list.corners.size() / 4 * 6;
		mRenderOp.vertexData = &vertices;
		mRenderOp.indexData = &indexes;
		mRenderOp.useIndexes = true;
		mRenderOp.operationType = RenderOperation::OT_TRIANGLE_LIST;
		setMaterial(list.material);
	}
	void getWorldTransforms(Ogre::Matrix4 *matrix) const override { *matrix = Ogre::Matrix4::IDENTITY; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *) const override { return 0.0f; }
	Ogre::Real getBoundingRadius() const override { return 0.0f; }

private:
	Ogre::VertexData vertices;
	Ogre::IndexData indexes;
};

ScreenPainter::ScreenPainter(Application &app, Graphics &graphics, SceneView *view, float scale)
	: graphics(graphics), scale(scale), scene(Ogre::Root::getSingleton().createSceneManager()),
	  shapes(Ogre::MaterialManager::getSingleton().getByName("WindowShapes")),
	  letters(Ogre::MaterialManager::getSingleton().getByName("WindowGlyphs")), pictures(app, view),
	  covered(static_cast<std::size_t>(squares) * squares)
{
	Ogre::Camera *camera = scene->createCamera("Windows");
	scene->getRootSceneNode()->attachObject(camera);
	Ogre::Viewport *port = graphics.Window().addViewport(camera, Graphics::WindowsPlace);
	port->setClearEveryFrame(false);
	port->setShadowsEnabled(false);
	port->setSkiesEnabled(false);
	scene->addRenderQueueListener(this);
	SetScale(scale);
}

ScreenPainter::~ScreenPainter()
{
	scene->removeRenderQueueListener(this);
	canvases.clear();
	graphics.Window().removeViewport(Graphics::WindowsPlace);
	Ogre::Root::getSingleton().destroySceneManager(scene);
}

void ScreenPainter::SetScale(float value)
{
	if (glyphs && value == scale)
		return;
	scale = value;
	DropAll();
	glyphs.reset(); // its texture's name is free again
	glyphs = std::make_unique<GlyphSheet>(scale);
}

void ScreenPainter::DropAll()
{
	canvases.clear();
	mustSort = mustRepaint = true;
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

// `source` is what u and v run through. Only what lies in `clip`, and in `part`, is kept. All are in pixels.
void ScreenPainter::Add(const Ogre::MaterialPtr &material, const Corner &corner, const Color &bottomFill,
						const Area &at, const Area &source, const Area &part, float degrees)
{
	if (!material)
		return;
	const float left = std::max({at.x, part.x, Snap(clip.x)}), top = std::max({at.y, part.y, Snap(clip.y)});
	const float right = std::min({at.x + at.w, part.x + part.w, Snap(clip.x + clip.w)});
	const float bottom = std::min({at.y + at.h, part.y + part.h, Snap(clip.y + clip.h)});
	if (!(left < right && top < bottom) || right < -4000.0f || bottom < -4000.0f || left > 16000.0f || top > 16000.0f)
		return;

	// A quad joins the first list of its kind above all that it covers.
	const float swing = degrees != 0.0f ? std::hypot(right - left, bottom - top) / 2.0f : 0.0f;
	const int fromX = static_cast<int>(std::floor(left - swing)) >> 3,
			  toX = static_cast<int>(std::ceil(right + swing) - 1.0f) >> 3;
	const int fromY = static_cast<int>(std::floor(top - swing)) >> 3,
			  toY = static_cast<int>(std::ceil(bottom + swing) - 1.0f) >> 3;
	const auto visit = [&](const auto &look)
	{
		for (int y = fromY; y <= std::min(toY, fromY + squares - 1); ++y)
			for (int x = fromX; x <= std::min(toX, fromX + squares - 1); ++x)
				look(covered[static_cast<std::size_t>((y & (squares - 1)) * squares + (x & (squares - 1)))]);
	};
	std::size_t highest = 0;
	visit([&](std::uint16_t list) { highest = std::max<std::size_t>(highest, list); });
	std::size_t chosen = highest > 0 ? highest - 1 : 0;
	while (chosen < lists.size() && lists[chosen].material != material)
		++chosen;
	if (chosen == lists.size())
		lists.push_back({material, {}});
	visit([&](std::uint16_t &list) { list = static_cast<std::uint16_t>(chosen + 1); });
	coveredTo = fromY < 0 || toY >= squares ? squares : std::max(coveredTo, toY + 1);

	const Bytes low = ToBytes(bottomFill);
	const float turn = degrees * 3.14159265f / 180.0f, sine = std::sin(turn), cosine = std::cos(turn);
	const float middleX = (left + right) / 2.0f, middleY = (top + bottom) / 2.0f;
	for (int i = 0; i < 4; ++i)
	{
		Corner c = corner;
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
			const float x = c.x - middleX, y = c.y - middleY;
			c.x = middleX + x * cosine - y * sine;
			c.y = middleY + x * sine + y * cosine;
		}
		lists[chosen].corners.push_back(c);
	}
}

void ScreenPainter::Box(const Area &area, const BoxStyle &style)
{
	const float left = Snap(area.x), right = Snap(area.x + area.w), top = Snap(area.y), bottom = Snap(area.y + area.h);
	const float w = right - left, h = bottom - top, round = std::round(style.radii[0] * scale);
	if (w <= 0.0f || h <= 0.0f)
		return;
	Corner corner;
	corner.halfWidth = w / 2.0f;
	corner.halfHeight = h / 2.0f;
	const auto radius = [&](float wanted) {
		return static_cast<std::uint8_t>(std::min({255.0f, wanted, w / 2.0f, h / 2.0f}));
	};
	if (style.shadow > 0.0f)
	{
		const float blur = Snap(style.shadowBlur), wide = w + blur * 2.0f, high = h + blur * 2.0f;
		const Color black{0.0f, 0.0f, 0.0f, style.shadow};
		corner.fill = ToBytes(black);
		corner.soft = blur * 2.0f;
		corner.radii.fill(radius(round + blur * 0.8f));
		const Area pixels{left - blur, top - blur + Snap(style.shadowDrop), wide, high};
		const Area source{wide / -2.0f, high / -2.0f, wide, high};
		const auto add = [&](const Area &part) { Add(shapes, corner, black, pixels, source, part); };
		// Not below the box, which may be translucent: around it, and in its round corners.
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
		corner.radii[i] = radius(style.radii[i] * scale);
	corner.fill = ToBytes(style.top);
	corner.edge = ToBytes(style.edge);
	corner.light = ToBytes(style.light);
	corner.soft = 1.0f;
	corner.border = style.edge.a > 0.0f ? std::max(1.0f, Snap(style.border)) : 0.0f;
	corner.weave = style.isWoven ? static_cast<std::uint8_t>(std::max(1.0f, Snap(1.0f))) : 0;
	corner.notch = static_cast<std::uint8_t>(Snap(style.notch));
	Add(shapes, corner, style.bottom, {left, top, w, h}, {w / -2.0f, h / -2.0f, w, h}, {left, top, w, h});
}

void ScreenPainter::AddGlyph(const GlyphSheet::Glyph &glyph, float x, float y, const Color &color)
{
	if (glyph.w <= 0)
		return;
	const Area source{static_cast<float>(glyph.x), static_cast<float>(glyph.y), static_cast<float>(glyph.w),
					  static_cast<float>(glyph.h)};
	const Area pixels{std::floor(x) + static_cast<float>(glyph.left), y - static_cast<float>(glyph.top), source.w,
					  source.h};
	Corner corner;
	corner.fill = ToBytes(color);
	corner.bold = ToByte((color.r * 2.0f + color.g * 5.0f + color.b) / 8.0f); // light letters look thin
	Add(letters, corner, color, pixels, source, pixels);
}

void ScreenPainter::Symbol(const SymbolShape &symbol, const Area &area, Color color, float outline)
{
	const float size = std::min(area.w, area.h);
	const float x = Snap(area.x + (area.w - size) / 2.0f), y = Snap(area.y + (area.h - size) / 2.0f);
	if (outline > 0.0f)
		AddGlyph(glyphs->Symbol(symbol, size, outline), x, y, {dark.r, dark.g, dark.b, color.a});
	AddGlyph(glyphs->Symbol(symbol, size, 0.0f), x, y, color);
}

void ScreenPainter::Draw(const Picture &picture, const Area &area, Color tint, const Area &part, float degrees)
{
	if (part.w <= 0.0f || part.h <= 0.0f)
		return;
	const float x = Snap(area.x), y = Snap(area.y);
	const Area pixels{x, y, Snap(area.x + area.w) - x, Snap(area.y + area.h) - y};
	const PictureSheet::Part found = pictures.Find(picture, static_cast<int>(std::lround(area.w * scale / part.w)),
												   static_cast<int>(std::lround(area.h * scale / part.h)));
	if (pictures.WasEmptied())
		mustRepaint = true;
	if (!found.texture || pixels.w <= 0.0f || pixels.h <= 0.0f)
		return;
	Corner corner;
	corner.fill = ToBytes(tint);
	const Area source{found.x + part.x * found.w, found.y + part.y * found.h, part.w * found.w, part.h * found.h};
	Add(MaterialOf(found.texture), corner, tint, pixels, source, pixels, degrees);
}

void ScreenPainter::Line(std::span<const Letter> line, float x, float y, Font font, float size, float outline)
{
	const float level = Snap(y);
	for (int pass = outline > 0.0f ? 0 : 1; pass < 2; ++pass) // outlines lie below all letters
		for (const Letter &letter : line)
		{
			if (letter.code <= ' ')
				continue;
			const float place = (x + letter.x) * scale;
			// Letters begin on quarters of a pixel. Hangul is wide enough without, and four of each would fill the
			// sheet.
			const int quarter = letter.code < 0x1100 ? static_cast<int>((place - std::floor(place)) * 4.0f) : 0;
			const Color color = pass == 0 ? Color{dark.r, dark.g, dark.b, letter.color.a} : letter.color;
			AddGlyph(glyphs->Letter(letter.code, font, size, pass == 0 ? outline : 0.0f, quarter), place, level, color);
		}
}

bool ScreenPainter::Keep(int number)
{
	Canvas &canvas = canvases[number];
	canvas.drawings.clear();
	std::size_t most = 0;
	for (const List &list : lists)
		most = std::max(most, list.corners.size() / 4);
	if (most > orderedQuads)
	{
		orderedQuads = std::max<std::size_t>(most * 2, 4096);
		std::vector<std::uint32_t> indexes;
		indexes.reserve(orderedQuads * 6);
		for (std::uint32_t quad = 0; quad < orderedQuads; ++quad)
			for (const std::uint32_t corner : {0, 1, 2, 2, 1, 3})
				indexes.push_back(quad * 4 + corner);
		order = Ogre::HardwareBufferManager::getSingleton().createIndexBuffer(Ogre::HardwareIndexBuffer::IT_32BIT,
																			  indexes.size(), Ogre::HBU_GPU_ONLY);
		order->writeData(0, indexes.size() * 4, indexes.data());
	}
	for (const List &list : lists)
		if (!list.corners.empty())
		{
			canvas.drawings.push_back(std::make_unique<Drawing>(list, order));
			canvas.drawings.back()->setCustomParameter(0, canvas.place);
		}
	lists.clear();
	std::fill_n(covered.begin(), static_cast<std::size_t>(coveredTo) * squares, std::uint16_t{0});
	coveredTo = 0;
	mustSort = true;
	const bool isKept = glyphs->Upload() && !mustRepaint;
	if (letters) // the sheet may have grown
		letters->getTechnique(0)->getPass(0)->getTextureUnitState(0)->setTexture(glyphs->Texture());
	if (isKept)
		return true;
	DropAll();
	mustRepaint = false; // the answer says it
	return false;
}

void ScreenPainter::Show(int number, int layer, float x, float y, float canvasOpacity)
{
	const auto found = canvases.find(number);
	if (found == canvases.end())
		return;
	Canvas &canvas = found->second;
	mustSort |= std::exchange(canvas.order, layer) != layer;
	canvas.place = {Snap(x), Snap(y), canvasOpacity, 0.0f};
	for (const auto &drawing : canvas.drawings)
		drawing->setCustomParameter(0, canvas.place);
}

void ScreenPainter::Drop(int canvas)
{
	canvases.erase(canvas);
	mustSort = true;
}

std::size_t ScreenPainter::DrawCalls() const
{
	std::size_t count = 0;
	for (const auto &[number, canvas] : canvases)
		count += canvas.drawings.size();
	return count;
}

void ScreenPainter::preRenderQueues()
{
	if (std::exchange(mustSort, false))
	{
		sorted.clear();
		for (auto &[number, canvas] : canvases)
			sorted.push_back(&canvas);
		std::ranges::stable_sort(sorted, {}, &Canvas::order);
	}
	unsigned short place = 0;
	for (const Canvas *canvas : sorted)
		if (canvas->place.z > 0.0f)
			for (const auto &drawing : canvas->drawings)
				scene->getRenderQueue()->addRenderable(drawing.get(), Ogre::RENDER_QUEUE_OVERLAY, place++);
}

}
