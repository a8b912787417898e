#include "engine/client/scene/SceneView.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/client/scene/FigureView.h"
#include "engine/client/scene/Meshes.h"
#include "engine/client/scene/ShapeView.h"
#include "engine/client/scene/Sparks.h"
#include "engine/client/window/Graphics.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Light.h"
#include "engine/visual/scene/Line.h"
#include "engine/visual/scene/Outline.h"
#include "engine/visual/scene/ParticleSource.h"
#include "engine/visual/scene/Screen.h"
#include "engine/visual/scene/Sky.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

namespace
{

constexpr int mostLamps = 4;

// For components that are only kept in a list: takes them out of it when they go.
struct Listed : VisualMirror
{
	std::function<void()> remove;

	explicit Listed(std::function<void()> remove) : remove(std::move(remove)) {}
	~Listed() override { remove(); }
};

// Large shapes are cut along the squares of the land, which grow with the distance from the middle.
std::vector<Ogre::MeshPtr> MakeMeshes(const ShapeMesh &shape)
{
	const Vector3 extent = shape.Measure().Size();
	if (shape.corners.empty())
		return {};
	if (std::max(extent.x, extent.z) < 60.0f)
		return {MakeMesh(shape)};
	const auto square = [](float x) { return static_cast<int>(std::lround(2.0f * std::asinh(x / 40.0f))); };
	std::map<std::pair<int, int>, ShapeMesh> squares;
	for (std::size_t i = 0; i + 2 < shape.corners.size(); i += 3)
	{
		const Vector3 at = shape.corners[i].position;
		auto &corners = squares[{square(at.x), square(at.z)}].corners;
		corners.insert(corners.end(), &shape.corners[i], &shape.corners[i] + 3);
	}
	std::vector<Ogre::MeshPtr> meshes;
	for (const auto &[at, part] : squares)
		meshes.push_back(MakeMesh(part));
	return meshes;
}

}

struct SceneView::CameraView
{
	Ogre::SceneManager &scene;
	Ogre::Camera *camera;
	Ogre::SceneNode *node;
	Ogre::Viewport *viewport = nullptr;    // on the screen
	Ogre::RenderTarget *picture = nullptr; // otherwise
	int order = 0;

	explicit CameraView(Ogre::SceneManager &scene)
		: scene(scene), camera(scene.createCamera("Camera" + std::to_string(reinterpret_cast<std::uintptr_t>(this)))),
		  node(scene.getRootSceneNode()->createChildSceneNode())
	{
		node->attachObject(camera);
	}
	~CameraView()
	{
		if (picture)
			picture->removeAllViewports();
		scene.destroyCamera(camera);
		scene.destroySceneNode(node);
	}

	void Follow(const Camera &of)
	{
		node->setPosition(ToOgre(of.Position()));
		node->setOrientation(ToOgre(of.Rotation() * Quaternion(0.0f, 0.0f, 1.0f, 0.0f))); // it looks back along its z
		camera->setCustomProjectionMatrix(false);
		camera->setAspectRatio(of.Aspect());
		camera->setNearClipDistance(std::max(of.nearDistance, 0.01f));
		camera->setFarClipDistance(of.farDistance);
		camera->setProjectionType(of.isOrthographic ? Ogre::PT_ORTHOGRAPHIC : Ogre::PT_PERSPECTIVE);
		if (of.isOrthographic)
			camera->setOrthoWindow(of.orthographicSize * 2.0f * of.Aspect(), of.orthographicSize * 2.0f);
		else
			camera->setFOVy(Ogre::Degree(std::clamp(of.fieldOfView, 1.0f, 170.0f)));
		// The renderer's x points the other way: without this, left is right.
		Ogre::Matrix4 lens = camera->getProjectionMatrix();
		lens[0][0] = -lens[0][0];
		camera->setCustomProjectionMatrix(true, lens);
	}
};

// What the shaders know of light and air.
struct SceneView::Told
{
	Vector4 toSun, zenith, horizon, halo, sunlight, skylight, bounce, air, stars;
	Vector4 lampPlaces[mostLamps], lampColours[mostLamps];
};

SceneView::SceneView(Application &app, Graphics &graphics)
	: app(app), graphics(graphics), scene(graphics.Scene()), sparks(std::make_unique<Sparks>(*this)),
	  told(std::make_unique<Told>())
{
	Ogre::Light *sun = scene.createLight("Sun");
	sun->setType(Ogre::Light::LT_DIRECTIONAL);
	scene.getRootSceneNode()->createChildSceneNode("Sun")->attachObject(sun);
	app.Get<VisualWorld>().StartWatching();
}

SceneView::~SceneView()
{
	app.Get<VisualWorld>().StopWatching();
	cameras.clear();
	for (const auto &[name, texture] : cameraPictures)
		Ogre::TextureManager::getSingleton().remove(texture);
	sparks.reset();
}

void SceneView::Update(float seconds)
{
	for (Visual *visual : app.Get<VisualWorld>().TakeChanged())
		Take(*visual);
	for (auto &[material, use] : materials)
		if (std::exchange(use.version, material->Version()) != material->Version())
			for (Renderer *renderer : use.by)
				renderer->Changed();
	for (PlacedView *view : moved)
		if (view)
			view->Follow();
	moved.clear();

	const Camera *main = Camera::Main(app);
	for (FigureView *figure : figures)
		figure->Advance(seconds, main ? main->Position() : Zero);
	sparks->Update(seconds);
	UpdateCameras();
	UpdateAir();
}

void SceneView::Take(Visual &visual)
{
	const ClassType &type = visual.Type();
	const bool isShown = visual.IsRunning();
	if (auto *shape = type.Cast<ShapeRenderer>(&visual))
	{
		if (!shape->Mirror() && isShown)
			shape->SetMirror(std::make_unique<ShapeView>(*this, *shape));
		if (shape->Mirror())
			static_cast<ShapeView *>(shape->Mirror())->Update();
	}
	else if (auto *figure = type.Cast<Figure>(&visual))
	{
		if (!figure->Mirror() && isShown)
			figure->SetMirror(std::make_unique<FigureView>(*this, *figure));
		if (auto *view = static_cast<FigureView *>(figure->Mirror()))
		{
			view->Update();
			if (isShown && figure->kind)
				figures.insert(view);
			else
				figures.erase(view);
		}
	}
	else if (type.Cast<Outline>(&visual))
		for (Renderer *renderer : visual.Self().GetAllInChildren<Renderer>(true))
			renderer->Changed();
	else if (type.Cast<Sky>(&visual))
	{
		hasSky = Sky::Current(app) != nullptr;
		const bool canPaint = Ogre::MaterialManager::getSingleton().getByName("Sky") != nullptr;
		scene.setSkyDome(hasSky && canPaint, "Sky", 10.0f, 1.0f, 1000.0f, false);
	}
	else
	{
		std::function<void(bool)> list;
		if (auto *camera = type.Cast<Camera>(&visual))
			list = [this, camera](bool isIn)
			{
				if (!isIn)
					cameras.erase(camera);
				else if (auto &known = cameras[camera]; !known)
					known = std::make_unique<CameraView>(scene);
				mustSortCameras = true;
			};
		else if (auto *light = type.Cast<Light>(&visual))
			list = [this, light](bool isIn) { isIn ? void(lights.insert(light)) : void(lights.erase(light)); };
		else if (auto *line = type.Cast<Line>(&visual))
			list = [this, line](bool isIn) { sparks->Take(*line, isIn); };
		else if (auto *source = type.Cast<ParticleSource>(&visual))
			list = [this, source](bool isIn) { sparks->Take(*source, isIn); };
		else
			return;
		list(isShown);
		if (!visual.Mirror())
			visual.SetMirror(std::make_unique<Listed>([list] { list(false); }));
	}
}

const std::vector<Ogre::MeshPtr> &SceneView::MeshesOf(const Shape &shape)
{
	const auto [known, isNew] = meshes.try_emplace(&shape);
	if (isNew)
		known->second = MakeMeshes(shape.Mesh());
	return known->second;
}

const std::vector<Ogre::MeshPtr> &SceneView::OutlineOf(const Shape &shape)
{
	const auto [known, isNew] = outlines.try_emplace(&shape);
	if (isNew)
	{
		ShapeMesh round = shape.Mesh();
		round.Soften(1.0f); // or the line would break at each edge
		for (ShapeCorner &corner : round.corners)
			corner.colour = One;
		known->second = MakeMeshes(round);
	}
	return known->second;
}

FigureShapes &SceneView::ShapesOf(const Figure &figure)
{
	auto &shapes = figureShapes[figure.kind];
	if (!shapes)
		shapes = std::make_unique<FigureShapes>(*figure.kind);
	return *shapes;
}

void SceneView::Forget(PlacedView &view)
{
	std::ranges::replace(moved, &view, nullptr);
}

void SceneView::Uses(const SurfaceMaterial &material, Renderer &renderer)
{
	MaterialUse &use = materials[&material];
	use.version = material.Version();
	use.by.insert(&renderer);
}

void SceneView::UsesNoMore(const SurfaceMaterial &material, Renderer &renderer)
{
	const auto use = materials.find(&material);
	if (use == materials.end())
		return;
	use->second.by.erase(&renderer);
	if (use->second.by.empty())
		materials.erase(use);
}

Ogre::TexturePtr SceneView::TextureOf(const std::string &picture, int width, int height)
{
	Ogre::TexturePtr &texture = cameraPictures[picture];
	if (!texture)
		texture = Ogre::TextureManager::getSingleton().createManual(
			"Seen by " + picture, Ogre::RGN_DEFAULT, Ogre::TEX_TYPE_2D, static_cast<Ogre::uint>(width),
			static_cast<Ogre::uint>(height), 0, Ogre::PF_BYTE_RGBA, Ogre::TU_RENDERTARGET);
	return texture;
}

void SceneView::UpdateCameras()
{
	for (auto &[camera, view] : cameras)
	{
		view->Follow(*camera);
		if (const auto asked = cameraPictures.find(camera->picture); asked != cameraPictures.end() && !view->picture)
		{
			view->picture = asked->second->getBuffer()->getRenderTarget();
			view->picture->removeAllViewports();
			Ogre::Viewport *port = view->picture->addViewport(view->camera);
			port->setOverlaysEnabled(false);
			port->setVisibilityMask(camera->layers);
		}
		mustSortCameras |= std::exchange(view->order, camera->order) != camera->order ||
						   camera->picture.empty() != (view->viewport != nullptr);
	}
	if (std::exchange(mustSortCameras, false))
	{
		// Places among the viewports can't be changed, so all are made anew. Windows have the last one.
		std::vector<std::pair<const Camera *, CameraView *>> sorted;
		for (auto &[camera, view] : cameras)
			if (camera->picture.empty())
				sorted.emplace_back(camera, view.get());
			else
				view->viewport = nullptr;
		std::ranges::sort(sorted, {},
						  [](const auto &entry) { return std::pair(entry.first->order, entry.first->Identity()); });
		for (int i = graphics.Window().getNumViewports() - 1; i >= 0; --i)
			if (const int place = graphics.Window().getViewport(static_cast<unsigned short>(i))->getZOrder();
				place < Graphics::WindowsPlace)
				graphics.Window().removeViewport(place);
		int place = 0;
		for (auto &[camera, view] : sorted)
		{
			view->viewport = graphics.Window().addViewport(view->camera, place++);
			view->viewport->setOverlaysEnabled(false);
			view->viewport->setBackgroundColour(Ogre::ColourValue(0.09f, 0.11f, 0.11f));
		}
		// Without a camera the windows have nothing below them that clears the last frame away.
		if (graphics.Window().hasViewportWithZOrder(Graphics::WindowsPlace))
			graphics.Window().getViewportByZOrder(Graphics::WindowsPlace)->setClearEveryFrame(sorted.empty());
	}
	for (auto &[camera, view] : cameras)
		if (view->viewport)
		{
			const Vector4 &part = camera->viewport;
			if (view->viewport->getLeft() != part.x || view->viewport->getTop() != 1.0f - part.y - part.w ||
				view->viewport->getWidth() != part.z || view->viewport->getHeight() != part.w)
				view->viewport->setDimensions(part.x, 1.0f - part.y - part.w, part.z, part.w);
			view->viewport->setVisibilityMask(camera->layers);
		}
}

void SceneView::UpdateAir()
{
	const auto painted = [](const Color &colour, const Color &on = {}, float ambient = 1.0f)
	{
		// Painted colours are squared by the shaders, so what multiplies light goes in by its root.
		const auto part = [&](float value, float top) { return value * std::sqrt(std::max(0.0f, top * ambient)); };
		return Vector4(part(colour.r, on.r), part(colour.g, on.g), part(colour.b, on.b), 1.0f);
	};
	Told now{};
	Air look{{0.91f, 0.8f, 0.61f}, {0.51f, 0.6f, 0.7f},   {0.35f, 0.38f, 0.3f},
			 {0.3f, 0.58f, 0.75f}, {0.89f, 0.92f, 0.84f}, {0.5f, 0.44f, 0.31f}};
	Color ambient;
	if (const Sky *sky = hasSky ? Sky::Current(app) : nullptr)
	{
		look = sky->Now();
		ambient = sky->ambient;
	}

	const Light *sun = nullptr;
	std::vector<const Light *> lamps;
	for (const Light *light : lights)
		if (light->kind == LightKind::Point)
			lamps.push_back(light);
		else if (!sun || light->Identity() < sun->Identity())
			sun = light;
	Vector3 toSun = sun ? -sun->Self().Forward() : Vector3(0.0f, 1.0f, 0.0f);
	float strength = sun ? std::max(0.0f, sun->intensity) : 0.0f;
	// At the horizon both are gone for a moment, or the light would jump from one side of the sky to the other.
	const float risen = SmoothStep(0.0f, 0.05f, std::abs(toSun.y));
	strength *= risen;
	if (toSun.y < 0.0f) // the moon stands where the sun went down
	{
		strength = SmoothStep(0.0f, 0.15f, -toSun.y);
		toSun = Normalized({-toSun.x, std::max(-toSun.y, 0.19f), -toSun.z});
	}
	const Color sunColour = sun ? sun->color : Color();
	now.toSun = Vector4(toSun, 0.0f);
	now.zenith = painted(look.zenith);
	now.horizon = painted(look.horizon);
	now.halo = painted(look.halo, {}, risen);
	now.sunlight = painted(look.sunlight, sunColour);
	now.skylight = painted(look.skylight, ambient);
	now.bounce = painted(look.bounce, ambient);
	now.air = {look.fog, std::min(strength, 2.0f), sun && sun->castsShadows ? 1.0f : 0.0f, look.glow};

	// Those that matter most to the viewer.
	const Camera *main = Camera::Main(app);
	const Vector3 eye = main ? main->Position() + main->Self().Forward() * 4.0f : Zero;
	std::erase_if(lamps, [](const Light *lamp) { return lamp->intensity <= 0.0f || lamp->range <= 0.0f; });
	std::ranges::sort(lamps, {}, [&](const Light *lamp) { return Distance(lamp->Position(), eye) - lamp->range; });
	const bool areLit = look.lamplight.r + look.lamplight.g + look.lamplight.b > 0.01f; // by day they only cost time
	const std::size_t count = areLit ? std::min<std::size_t>(lamps.size(), mostLamps) : 0;
	for (std::size_t i = 0; i < count; ++i)
	{
		now.lampPlaces[i] = Vector4(lamps[i]->Position(), lamps[i]->range);
		now.lampColours[i] = painted(look.lamplight, lamps[i]->color, lamps[i]->intensity);
	}
	for (std::size_t i = count; i < mostLamps; ++i)
		now.lampPlaces[i].w = 1.0f; // a reach of none would divide by zero
	now.stars = {look.stars, 0.0f, 0.0f, 0.0f};
	const char *const scheme = count == 0  ? Ogre::MaterialManager::DEFAULT_SCHEME_NAME.c_str()
							   : count > 2 ? "ManyLamps"
										   : "Lamps";
	for (auto &[camera, view] : cameras)
		for (Ogre::Viewport *port : {view->viewport, view->picture ? view->picture->getViewport(0) : nullptr})
			if (port && port->getMaterialScheme() != scheme)
				port->setMaterialScheme(scheme);

	if (std::memcmp(&now, told.get(), sizeof now) == 0 || !graphics.HasShaders())
		return;
	*told = now;
	scene.getSceneNode("Sun")->setDirection(ToOgre(-toSun), Ogre::Node::TS_WORLD);
	const auto shared = Ogre::GpuProgramManager::getSingleton().getSharedParameters("World");
	const std::pair<const char *, const Vector4 *> values[] = {
		{"toSun", &now.toSun},   {"zenith", &now.zenith},     {"horizon", &now.horizon},
		{"halo", &now.halo},     {"sunlight", &now.sunlight}, {"skylight", &now.skylight},
		{"bounce", &now.bounce}, {"air", &now.air},           {"stars", &now.stars}};
	for (const auto &[name, value] : values)
		shared->setNamedConstant(name, &value->x, 4);
	for (int i = 0; i < mostLamps; ++i)
	{
		shared->setNamedConstant("lamp" + std::to_string(i), &now.lampPlaces[i].x, 4);
		shared->setNamedConstant("lampColour" + std::to_string(i), &now.lampColours[i].x, 4);
	}
}

}
