#include "engine/client/ui/PictureAtlas.h"

#include <bit>
#include <cmath>
#include <filesystem>
#include <fstream>

#include <glm/geometric.hpp>

#include "engine/client/scene/SceneView.h"
#include "engine/client/window/Graphics.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/visual/shapes/Shape.h"

namespace Talvaro
{

namespace
{

constexpr int atlasSize = 2048;
constexpr int maxSupersampledSize = 1024;

// Resamples RGBA pixels with a box filter.
std::vector<std::uint8_t> Downsample(const std::uint8_t *from, int fromWidth, int fromHeight, int rowLength, int width,
									 int height)
{
	std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width) * height * 4);
	for (int y = 0; y < height; ++y)
		for (int x = 0; x < width; ++x)
		{
			const int left = x * fromWidth / width, right = std::max(left + 1, (x + 1) * fromWidth / width);
			const int top = y * fromHeight / height, bottom = std::max(top + 1, (y + 1) * fromHeight / height);
			unsigned sums[4] = {};
			for (int v = top; v < bottom; ++v)
				for (int u = left; u < right; ++u)
					for (int i = 0; i < 4; ++i)
						sums[i] += from[(static_cast<std::size_t>(v) * rowLength + u) * 4 + i];
			const unsigned count = static_cast<unsigned>((right - left) * (bottom - top));
			for (int i = 0; i < 4; ++i)
				pixels[(static_cast<std::size_t>(y) * width + x) * 4 + i] =
					static_cast<std::uint8_t>((sums[i] + count / 2) / count);
		}
	return pixels;
}

}

PictureAtlas::PictureAtlas(Application &app, SceneView *view) : app(app), view(view) {}

PictureAtlas::~PictureAtlas()
{
	auto &textures = Ogre::TextureManager::getSingleton();
	for (const Ogre::TexturePtr &texture : standalone)
		textures.remove(texture);
	if (atlas)
		textures.remove(atlas);
	for (const auto &[size, texture] : renderTargets)
		textures.remove(texture);
	if (scene)
		Ogre::Root::getSingleton().destroySceneManager(scene);
}

PictureAtlas::Region PictureAtlas::Find(const Picture &picture, int width, int height)
{
	width = std::clamp(width, 1, 4096);
	height = std::clamp(height, 1, 4096);
	if (!picture.camera.empty())
	{
		const Ogre::TexturePtr target = view ? view->GetRenderTexture(picture.camera, width, height) : nullptr;
		return target ? Region{target, 0.0f, 0.0f, static_cast<float>(target->getWidth()),
							   static_cast<float>(target->getHeight())}
					  : Region{};
	}
	const auto [at, isNew] = cache.try_emplace({picture.Identity(), picture.Version(), width, height});
	if (!isNew)
		return at->second;
	Pixels pixels;
	bool isDrawn = false;
	if (picture.mesh)
		isDrawn = RenderShape(*picture.mesh, picture, width, height, pixels);
	else if (picture.shape)
		isDrawn = RenderShape(picture.shape->Mesh(), picture, width, height, pixels);
	else
		isDrawn = DecodeImage(picture, width, height, pixels);
	const Region region = isDrawn ? Store(pixels, width, height) : Region{};
	return cache[{picture.Identity(), picture.Version(), width, height}] = region;
}

bool PictureAtlas::RenderShape(const ShapeMesh &shape, const Picture &picture, int width, int height, Pixels &pixels)
{
	using namespace Ogre;
	if (shape.vertices.empty() || !MaterialManager::getSingleton().getByName("Plain"))
		return false;
	if (!scene)
	{
		scene = Root::getSingleton().createSceneManager();
		model = scene->createManualObject();
		scene->getRootSceneNode()->attachObject(model);
		camera = scene->createCamera("PictureRenderer");
		camera->setProjectionType(PT_ORTHOGRAPHIC);
		camera->setNearClipDistance(1.0f);
		camera->setFarClipDistance(16000.0f);
		scene->getRootSceneNode()->createChildSceneNode()->attachObject(camera);
	}

	// Supersampled for anti-aliasing. The whole target is cleared and read back, so it is the smallest that fits.
	const int supersampling = std::clamp(maxSupersampledSize / std::max(width, height), 1, 4);
	const uint32 targetSize = std::bit_ceil(static_cast<uint32>(std::max(width, height) * supersampling));
	TexturePtr &renderTarget = renderTargets[targetSize];
	if (!renderTarget)
	{
		renderTarget = TextureManager::getSingleton().createManual("PictureRenderer" + std::to_string(targetSize),
																   RGN_DEFAULT, TEX_TYPE_2D, targetSize, targetSize, 0,
																   PF_BYTE_RGBA, TU_RENDERTARGET);
		Viewport *port = renderTarget->getBuffer()->getRenderTarget()->addViewport(camera);
		port->setBackgroundColour(ColourValue::ZERO);
		port->setOverlaysEnabled(false);
		port->getTarget()->setAutoUpdated(false);
	}
	const auto side = static_cast<float>(targetSize);
	camera->setOrthoWindow(side, side);
	camera->getParentSceneNode()->setPosition(side / 2.0f, side / -2.0f, 8000.0f);

	const float w = static_cast<float>(width * supersampling), h = static_cast<float>(height * supersampling);
	// X is mirrored, because shapes are left-handed and this scene is right-handed.
	const Quaternion rotation = FromEuler({picture.pitch, 0.0f, 0.0f}) * FromEuler({0.0f, picture.yaw, 0.0f});
	std::vector<Vector3> positions;
	ShapeMesh::Bounds bounds;
	for (const ShapeVertex &corner : shape.vertices)
	{
		positions.push_back(rotation * (corner.position * Vector3(-1.0f, 1.0f, 1.0f)));
		bounds.low = glm::min(bounds.low, positions.back());
		bounds.high = glm::max(bounds.high, positions.back());
	}
	const float size = 0.98f * std::min(w / std::max(bounds.Size().x, 1e-3f), h / std::max(bounds.Size().y, 1e-3f));
	const Vector3 center(w / 2.0f, -h / 2.0f, 0.0f), light = Normalized({-0.45f, 0.75f, 0.49f});
	model->clear();
	model->begin("Plain");
	for (std::size_t i = 0; i < positions.size(); ++i)
	{
		const ShapeVertex &corner = shape.vertices[i];
		const Vector3 normal = rotation * (corner.normal * Vector3(-1.0f, 1.0f, 1.0f));
		const float lit =
			std::max(0.55f + 0.6f * std::max(0.0f, glm::dot(normal, light)), std::min(corner.emission, 1.0f));
		const Vector3 colour = glm::min(corner.color * lit, One); // values above 1 would overflow
		model->position(ToOgre((positions[i] - bounds.Center()) * size + center));
		model->colour(colour.x, colour.y, colour.z);
	}
	model->end();
	RenderTexture *target = renderTarget->getBuffer()->getRenderTarget();
	// The render system skips binding a viewport that it believes to be current, but creating a render texture between
	// two pictures changes the bound framebuffer. Marking the viewport as changed forces the bind.
	target->getViewport(0)->_updateDimensions();
	target->update();
	std::vector<std::uint8_t> rendered(std::size_t{targetSize} * targetSize * 4);
	renderTarget->getBuffer()->blitToMemory(PixelBox(targetSize, targetSize, 1, PF_BYTE_RGBA, rendered.data()));
	pixels = Downsample(rendered.data(), width * supersampling, height * supersampling, static_cast<int>(targetSize),
						width, height);
	return true;
}

bool PictureAtlas::DecodeImage(const Picture &picture, int width, int height, Pixels &pixels)
{
	std::string bytes = picture.Data();
	if (bytes.empty() && !picture.file.empty())
	{
		std::ifstream file(std::filesystem::path(app.content.Files().Folder()) / picture.file, std::ios::binary);
		bytes.assign(std::istreambuf_iterator<char>(file), {});
	}
	if (bytes.empty())
		return false;
	try
	{
		Ogre::DataStreamPtr stream = std::make_shared<Ogre::MemoryDataStream>(bytes.data(), bytes.size(), false, true);
		Ogre::Image image;
		image.load(stream, "");
		const int fromWidth = static_cast<int>(image.getWidth()), fromHeight = static_cast<int>(image.getHeight());
		std::vector<std::uint8_t> whole(static_cast<std::size_t>(fromWidth) * fromHeight * 4);
		Ogre::PixelUtil::bulkPixelConversion(image.getPixelBox(), Ogre::PixelBox(image.getWidth(), image.getHeight(), 1,
																				 Ogre::PF_BYTE_RGBA, whole.data()));
		for (std::size_t i = 0; i < whole.size(); i += 4)
			for (int channel = 0; channel < 3; ++channel)
				whole[i + channel] = static_cast<std::uint8_t>(whole[i + channel] * whole[i + 3] / 255);
		pixels = Downsample(whole.data(), fromWidth, fromHeight, fromWidth, width, height);
		return true;
	}
	catch (const std::exception &error)
	{
		LogWarning("[Picture] \"{}\" can't be read, so nothing is shown: {}", picture.Name(), error.what());
		return false;
	}
}

PictureAtlas::Region PictureAtlas::Store(const Pixels &pixels, int width, int height)
{
	using namespace Ogre;
	auto &textures = TextureManager::getSingleton();
	const PixelBox box(static_cast<uint32>(width), static_cast<uint32>(height), 1, PF_BYTE_RGBA,
					   const_cast<std::uint8_t *>(pixels.data()));
	const float w = static_cast<float>(width), h = static_cast<float>(height);
	if (width > atlasSize / 2 || height > atlasSize / 2)
	{
		static int count = 0;
		standalone.push_back(textures.createManual("Picture" + std::to_string(++count), RGN_DEFAULT, TEX_TYPE_2D,
												   box.getWidth(), box.getHeight(), 0, PF_BYTE_RGBA));
		standalone.back()->getBuffer()->blitFromMemory(box);
		return {standalone.back(), 0.0f, 0.0f, w, h};
	}
	if (!atlas)
		atlas = textures.createManual("Pictures", RGN_DEFAULT, TEX_TYPE_2D, atlasSize, atlasSize, 0, PF_BYTE_RGBA);
	if (x + width > atlasSize)
	{
		x = 0;
		y += shelfHeight;
		shelfHeight = 0;
	}
	if (y + height > atlasSize)
	{
		cache.clear();
		x = y = shelfHeight = 0;
		wasEvicted = true;
	}
	atlas->getBuffer()->blitFromMemory(box, Ogre::Box(static_cast<uint32>(x), static_cast<uint32>(y),
													  static_cast<uint32>(x + width), static_cast<uint32>(y + height)));
	const Region region{atlas, static_cast<float>(x), static_cast<float>(y), w, h};
	x += width + 1;
	shelfHeight = std::max(shelfHeight, height + 1);
	return region;
}

}
