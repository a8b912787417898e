/*
 * Mirrors the game's visual components into the Ogre scene. Each frame Update takes the visuals
 * that changed and creates or updates their proxies, tells renderers about changed materials,
 * moves the marked nodes, and then updates detail levels, particles, cameras and lighting.
 * Cameras, lights, lines and particle sources are kept in lists instead of having a node proxy,
 * and a small proxy on each takes it off its list when it goes. Meshes are cached by shape and
 * skinned data by rig, so that components share them.
 */
#include "engine/client/scene/SceneView.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/client/scene/LandscapeProxy.h"
#include "engine/client/scene/MeshUpload.h"
#include "engine/client/scene/ParticleRenderer.h"
#include "engine/client/scene/ShapeProxy.h"
#include "engine/client/scene/SkinnedProxy.h"
#include "engine/client/window/Graphics.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/animation/AnimationSystem.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Light.h"
#include "engine/visual/scene/Line.h"
#include "engine/visual/scene/Outline.h"
#include "engine/visual/scene/ParticleSource.h"
#include "engine/visual/scene/Sky.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

namespace
{

// This sizes the arrays in LightingUniforms and the set of names in UploadUniforms, so the shaders
// must declare as many lamps.
constexpr int maxPointLights = 4;

// After this many seconds the shaders' waves start anew: all their frequencies are multiples of 0.1.
constexpr double wavePeriod = 62.83185307179586; // 20 pi

// Removes a component from a list when the component is destroyed.
struct ListEntryProxy : RenderProxy
{
	std::function<void()> remove;

	explicit ListEntryProxy(std::function<void()> remove) : remove(std::move(remove)) {}
	~ListEntryProxy() override { remove(); }
};

// Splits large shapes into grid cells for frustum culling. Cells grow with the distance from the origin.
std::vector<Ogre::MeshPtr> MakeMeshes(const ShapeMesh &shape)
{
	const Vector3 extent = shape.ComputeBounds().Size();
	if (shape.vertices.empty())
		return {};
	// Only the horizontal size counts: a tall, narrow tower stays in one piece.
	if (std::max(extent.x, extent.z) < 60.0f)
		return {MakeMesh(shape)};
	// Near the origin a cell is about 20 wide, further out they widen exponentially: 20 falls into
	// cell 1, 100 into cell 3 and 1000 into cell 8.
	const auto cellIndex = [](float x) { return static_cast<int>(std::lround(2.0f * std::asinh(x / 40.0f))); };
	std::map<std::pair<int, int>, ShapeMesh> cells;
	// The first vertex decides for the whole triangle. Triangles are never cut, so a part may
	// reach beyond its cell, and its bounds come from its own vertices.
	for (std::size_t i = 0; i + 2 < shape.vertices.size(); i += 3)
	{
		const Vector3 position = shape.vertices[i].position;
		auto &vertices = cells[{cellIndex(position.x), cellIndex(position.z)}].vertices;
		vertices.insert(vertices.end(), &shape.vertices[i], &shape.vertices[i] + 3);
	}
	std::vector<Ogre::MeshPtr> meshes;
	for (const auto &[position, part] : cells)
		meshes.push_back(MakeMesh(part));
	return meshes;
}

// The shaders square colours to linearize them, so multipliers go in as square roots.
Vector4 ToUniform(const Color &color, const Color &on = {}, float ambient = 1.0f)
{
	// A colour of 0.8 under a multiplier of 0.25 goes in as 0.4; squared that is 0.16, the same as
	// 0.64 times 0.25. Negative products count as 0, as they have no root.
	const auto part = [&](float value, float top) { return value * std::sqrt(std::max(0.0f, top * ambient)); };
	return Vector4(part(color.r, on.r), part(color.g, on.g), part(color.b, on.b), 1.0f);
}

}

// The Ogre side of one camera. It draws either through a viewport on the window, which
// RecreateViewports replaces, or into a texture, to which it is bound once.
struct SceneView::CameraView
{
	Ogre::SceneManager &scene;
	Ogre::Camera *camera;
	Ogre::SceneNode *node;
	Ogre::Viewport *viewport = nullptr;          // when rendering to the window
	Ogre::RenderTarget *targetTexture = nullptr; // when rendering to a texture
	int order = 0;
	double nextRefreshTime = 0.0; // of the texture; unscaled

	// Ogre needs unique camera names, and the address of this object is unique among those alive.
	explicit CameraView(Ogre::SceneManager &scene)
		: scene(scene), camera(scene.createCamera("Camera" + std::to_string(reinterpret_cast<std::uintptr_t>(this)))),
		  node(scene.getRootSceneNode()->createChildSceneNode())
	{
		node->attachObject(camera);
	}
	~CameraView()
	{
		// Another camera may have taken over the texture meanwhile.
		if (targetTexture && targetTexture->getNumViewports() > 0 &&
			targetTexture->getViewport(0)->getCamera() == camera)
			targetTexture->removeAllViewports();
		scene.destroyCamera(camera);
		scene.destroySceneNode(node);
	}

	void Sync(const Camera &source)
	{
		node->setPosition(ToOgre(source.Position()));
		node->setOrientation(ToOgre(source.Rotation() * Quaternion(0.0f, 0.0f, 1.0f, 0.0f))); // Ogre looks along -z
		// Must be off before the matrix is read below. Otherwise Ogre would return the mirrored
		// one of the last frame, and the image would flip every frame.
		camera->setCustomProjectionMatrix(false);
		camera->setAspectRatio(source.Aspect());
		camera->setNearClipDistance(std::max(source.nearClip, 0.01f));
		camera->setFarClipDistance(source.farClip);
		camera->setProjectionType(source.isOrthographic ? Ogre::PT_ORTHOGRAPHIC : Ogre::PT_PERSPECTIVE);
		// orthographicSize is half the height: 5 at an aspect of 2 shows 20 by 10 units.
		if (source.isOrthographic)
			camera->setOrthoWindow(source.orthographicSize * 2.0f * source.Aspect(), source.orthographicSize * 2.0f);
		else
			camera->setFOVy(Ogre::Degree(std::clamp(source.fieldOfView, 1.0f, 170.0f)));
		// Mirror x to convert from the game's left-handed space.
		Ogre::Matrix4 projection = camera->getProjectionMatrix();
		projection[0][0] = -projection[0][0];
		if (source.isOrthographic && source.nearClip < 0.0f) // Ogre takes no near plane behind the camera
		{
			// Maps the depth range to -1 to 1 by hand. With near -10 and far 90 the terms are
			// -0.02 and -0.8, so a point 10 behind the camera lands on -1 and one 90 ahead on 1.
			projection[2][2] = -2.0f / (source.farClip - source.nearClip);
			projection[2][3] = -(source.farClip + source.nearClip) / (source.farClip - source.nearClip);
		}
		camera->setCustomProjectionMatrix(true, projection);
	}
};

// The shared shader parameters for lighting and fog.
struct SceneView::LightingUniforms
{
	// Everything here is a Vector4, so there is no padding, and UpdateLighting can compare two of
	// these byte by byte.
	Vector4 toSun, zenith, horizon, halo, sunlight, skylight, groundLight, air, stars, subject;
	Vector4 lampPositions[maxPointLights], lampColors[maxPointLights];
};

SceneView::SceneView(Application &app, Graphics &graphics)
	: app(app), graphics(graphics), scene(graphics.Scene()), particles(std::make_unique<ParticleRenderer>(*this)),
	  uniforms(std::make_unique<LightingUniforms>()), warmUp(scene)
{
	Ogre::Light *sun = scene.createLight("Sun");
	sun->setType(Ogre::Light::LT_DIRECTIONAL);
	scene.getRootSceneNode()->createChildSceneNode("Sun")->attachObject(sun);
	app.Get<VisualWorld>().StartTracking();
	app.Get<AnimationSystem>().computesPoses = true;
}

// The cameras go before the textures, because the destructor of a CameraView still looks at its
// render target.
SceneView::~SceneView()
{
	app.Get<VisualWorld>().StopTracking();
	cameras.clear();
	for (const auto &[name, texture] : renderTextures)
		Ogre::TextureManager::getSingleton().remove(texture);
	particles.reset();
}

// The order matters. Visuals come first, so that new proxies take part in the rest of the frame,
// and cameras come before lighting, which sets the scheme on the viewports they have just got.
void SceneView::Update(float seconds)
{
	for (Visual *visual : app.Get<VisualWorld>().TakeChanged())
		SyncVisual(*visual);
	// Materials are polled by version, so several changes within a frame reach each user as one.
	for (auto &[material, use] : materials)
		if (std::exchange(use.version, material->Version()) != material->Version())
			for (Renderer *renderer : use.users)
				renderer->Changed();
	// Entries are null where a proxy was destroyed after it had been marked.
	for (NodeProxy *view : moved)
		if (view)
			view->SyncTransform();
	moved.clear();

	const Camera *main = Camera::Main(app);
	// Without a main camera, skinned meshes choose their detail as seen from the origin, while
	// landscapes keep what they had.
	for (SkinnedProxy *skinned : skinnedProxies)
		skinned->SelectLod(main ? main->Position() : Zero);
	for (LandscapeProxy *landscape : landscapeProxies)
		if (main)
			landscape->SelectLods(main->Position());
	particles->Update(seconds);
	// OGRE sums up the frames in a float, which stands still after days.
	Ogre::ControllerManager::getSingleton().setElapsedTime(
		static_cast<float>(std::fmod(app.clock.UnscaledTime(), wavePeriod)));
	UpdateCameras();
	UpdateLighting();
	warmUp.Update();
}

// Renderers get a proxy when they first run. From then on it is updated even when they stop, since
// that is how it learns to hide. A change to an outline is passed on to the renderers below it,
// because they look it up themselves.
void SceneView::SyncVisual(Visual &visual)
{
	const ClassType &type = visual.Type();
	const bool isVisible = visual.IsRunning();
	if (auto *shape = type.Cast<ShapeRenderer>(&visual))
	{
		if (!shape->Proxy() && isVisible)
			shape->SetProxy(std::make_unique<ShapeProxy>(*this, *shape));
		if (shape->Proxy())
			static_cast<ShapeProxy *>(shape->Proxy())->Update();
	}
	else if (auto *skinned = type.Cast<SkinnedRenderer>(&visual))
	{
		if (!skinned->Proxy() && isVisible)
			skinned->SetProxy(std::make_unique<SkinnedProxy>(*this, *skinned));
		if (auto *view = static_cast<SkinnedProxy *>(skinned->Proxy()))
		{
			view->Update();
			// Only running, rigged ones stay in the set, as SelectLod is called on every entry
			// each frame.
			if (isVisible && skinned->rig)
				skinnedProxies.insert(view);
			else
				skinnedProxies.erase(view);
		}
	}
	else if (auto *landscape = type.Cast<LandscapeRenderer>(&visual))
	{
		if (!landscape->Proxy() && isVisible)
			landscape->SetProxy(std::make_unique<LandscapeProxy>(*this, *landscape));
		if (auto *view = static_cast<LandscapeProxy *>(landscape->Proxy()))
		{
			view->Update();
			landscapeProxies.insert(view);
		}
	}
	else if (type.Cast<Outline>(&visual))
		for (Renderer *renderer : visual.Self().GetAllInChildren<Renderer>(true))
			renderer->Changed();
	else if (type.Cast<Sky>(&visual))
	{
		// Asks for the current sky instead of using this visual, as another one may take over when
		// this one stops. UpdateLighting relies on the flag.
		hasSky = Sky::Current(app) != nullptr;
		const bool canPaint = Ogre::MaterialManager::getSingleton().getByName("Sky") != nullptr;
		scene.setSkyDome(hasSky && canPaint, "Sky", 10.0f, 1.0f, 1000.0f, false);
	}
	else
	{
		// One function for both entering and removing. It captures the component's address, so it
		// must not run after the component is gone.
		std::function<void(bool)> setListed;
		if (auto *camera = type.Cast<Camera>(&visual))
			setListed = [this, camera](bool isListed)
			{
				// An existing entry is kept, so a camera that merely changed doesn't lose its
				// viewport or refresh time.
				if (!isListed)
					cameras.erase(camera);
				else if (auto &entry = cameras[camera]; !entry)
					entry = std::make_unique<CameraView>(scene);
				mustSortCameras = true;
			};
		else if (auto *light = type.Cast<Light>(&visual))
			setListed = [this, light](bool isListed)
			{ isListed ? void(lights.insert(light)) : void(lights.erase(light)); };
		else if (auto *line = type.Cast<Line>(&visual))
			setListed = [this, line](bool isListed) { particles->SetActive(*line, isListed); };
		else if (auto *source = type.Cast<ParticleSource>(&visual))
			setListed = [this, source](bool isListed) { particles->SetActive(*source, isListed); };
		else
			return;
		// This runs on every change. Entering something twice or removing something absent has no
		// effect on the lists.
		setListed(isVisible);
		// The proxy is made even for a visual that isn't running yet; its destructor then calls
		// setListed(false).
		if (!visual.Proxy())
			visual.SetProxy(std::make_unique<ListEntryProxy>([setListed] { setListed(false); }));
	}
}

const std::vector<Ogre::MeshPtr> &SceneView::GetMeshes(const Shape &shape)
{
	// Built on first use. A cached entry is returned as it is, without checking whether the shape
	// has changed since.
	const auto [entry, isNew] = meshes.try_emplace(&shape);
	if (isNew)
		entry->second = MakeMeshes(shape.Mesh());
	return entry->second;
}

const std::vector<Ogre::MeshPtr> &SceneView::GetOutlineMeshes(const Shape &shape)
{
	const auto [entry, isNew] = outlineMeshes.try_emplace(&shape);
	if (isNew)
	{
		// Works on a copy, as smoothing and whitening must not alter the shape that is drawn
		// normally.
		ShapeMesh smooth = shape.Mesh();
		smooth.SmoothNormals(1.0f); // otherwise the hull would split at hard edges
		for (ShapeVertex &vertex : smooth.vertices)
			vertex.color = One;
		entry->second = MakeMeshes(smooth);
	}
	return entry->second;
}

RigMeshes &SceneView::GetRigMeshes(const SkinnedRenderer &skinned)
{
	// The rig must not be null, as it is dereferenced for a new entry. All renderers with the same
	// rig share the result.
	auto &shapes = rigMeshes[skinned.rig];
	if (!shapes)
		shapes = std::make_unique<RigMeshes>(*skinned.rig);
	return *shapes;
}

void SceneView::Unregister(NodeProxy &view)
{
	// The entry is blanked instead of erased, so the list keeps its length and a loop over it
	// stays valid.
	std::ranges::replace(moved, &view, nullptr);
}

void SceneView::AddMaterialUser(const SurfaceMaterial &material, Renderer &renderer)
{
	MaterialUse &use = materials[&material];
	use.version = material.Version();
	use.users.insert(&renderer);
}

void SceneView::RemoveMaterialUser(const SurfaceMaterial &material, Renderer &renderer)
{
	const auto use = materials.find(&material);
	// Happens when a renderer lists a material twice: the first removal may already have dropped
	// the entry.
	if (use == materials.end())
		return;
	use->second.users.erase(&renderer);
	// The key is a plain pointer, so the entry must not outlive its last user, which keeps the
	// material alive.
	if (use->second.users.empty())
		materials.erase(use);
}

Ogre::TexturePtr SceneView::GetRenderTexture(const std::string &targetTexture, int width, int height)
{
	// The size counts only for the first request of a name; later ones get the existing texture
	// whatever they ask for.
	Ogre::TexturePtr &texture = renderTextures[targetTexture];
	if (!texture)
		texture = Ogre::TextureManager::getSingleton().createManual(
			"RenderTexture " + targetTexture, Ogre::RGN_DEFAULT, Ogre::TEX_TYPE_2D, static_cast<Ogre::uint>(width),
			static_cast<Ogre::uint>(height), 0, Ogre::PF_BYTE_RGBA, Ogre::TU_RENDERTARGET);
	return texture;
}

void SceneView::UpdateCameras()
{
	for (auto &[camera, view] : cameras)
	{
		view->Sync(*camera);
		// Binds as soon as somebody has requested the texture by name. Until then the camera draws
		// nothing, and once bound it isn't looked up again.
		if (const auto texture = renderTextures.find(camera->targetTexture);
			texture != renderTextures.end() && !view->targetTexture)
		{
			view->targetTexture = texture->second->getBuffer()->getRenderTarget();
			// The latest camera takes over the texture, which is why the destructor checks whose
			// viewport it finds there.
			view->targetTexture->removeAllViewports();
			Ogre::Viewport *viewport = view->targetTexture->addViewport(view->camera);
			viewport->setOverlaysEnabled(false);
			viewport->setVisibilityMask(camera->layers);
			viewport->setShadowsEnabled(false); // a shadow pass of its own would double the cost
			viewport->setSkiesEnabled(!camera->isOrthographic);
			viewport->setBackgroundColour(Ogre::ColourValue(0.09f, 0.11f, 0.11f));
		}
		if (view->targetTexture)
		{
			const double now = app.clock.UnscaledTime();
			view->targetTexture->setAutoUpdated(now >= view->nextRefreshTime);
			// The next time counts from now, so a long pause isn't made up for. With an interval
			// of 0.5, a refresh at 10.2 is followed by one in the first frame from 10.7 on.
			if (now >= view->nextRefreshTime)
				view->nextRefreshTime = now + camera->refreshInterval;
		}
		// The viewports need sorting again if an order changed, or if a camera has a window
		// viewport though it draws into a texture, or the reverse. |= always evaluates its right
		// side, so each order is stored even if the flag is already set.
		mustSortCameras |= std::exchange(view->order, camera->order) != camera->order ||
						   camera->targetTexture.empty() != (view->viewport != nullptr);
	}
	if (std::exchange(mustSortCameras, false))
		RecreateViewports();
	for (auto &[camera, view] : cameras)
		if (view->viewport)
		{
			const Vector4 &part = camera->viewport;
			// The camera's rectangle counts from the bottom, Ogre's from the top: y 0 with height
			// 0.25 gives a top of 0.75. Dimensions are set only when they differ.
			if (view->viewport->getLeft() != part.x || view->viewport->getTop() != 1.0f - part.y - part.w ||
				view->viewport->getWidth() != part.z || view->viewport->getHeight() != part.w)
				view->viewport->setDimensions(part.x, 1.0f - part.y - part.w, part.z, part.w);
			view->viewport->setVisibilityMask(camera->layers);
		}
}

// A viewport's z-order is immutable. The UI viewport stays on top.
void SceneView::RecreateViewports()
{
	std::vector<std::pair<const Camera *, CameraView *>> sorted;
	for (auto &[camera, view] : cameras)
		if (camera->targetTexture.empty())
			sorted.emplace_back(camera, view.get());
		else
			view->viewport = nullptr;
	// Equal orders fall back to the identity, so that two such cameras don't swap places between
	// calls.
	std::ranges::sort(sorted, {},
					  [](const auto &entry) { return std::pair(entry.first->order, entry.first->Identity()); });
	// Runs backwards because removing a viewport shifts the indices of those after it.
	for (int i = graphics.Window().getNumViewports() - 1; i >= 0; --i)
		if (const int zOrder = graphics.Window().getViewport(static_cast<unsigned short>(i))->getZOrder();
			zOrder < Graphics::UiZOrder)
			graphics.Window().removeViewport(zOrder);
	int zOrder = 0;
	for (auto &[camera, view] : sorted)
	{
		// Camera orders may have gaps or be negative; on the window they become 0, 1, 2 and so on,
		// which must stay below UiZOrder.
		view->viewport = graphics.Window().addViewport(view->camera, zOrder++);
		view->viewport->setOverlaysEnabled(false);
		view->viewport->setBackgroundColour(Ogre::ColourValue(0.09f, 0.11f, 0.11f));
	}
	// Without a camera, the UI viewport has to clear the frame.
	if (graphics.Window().hasViewportWithZOrder(Graphics::UiZOrder))
		graphics.Window().getViewportByZOrder(Graphics::UiZOrder)->setClearEveryFrame(sorted.empty());
}

void SceneView::UpdateLighting()
{
	// Zeroed, so that fields left unset compare equal from frame to frame.
	LightingUniforms now{};
	// These colours apply when there is no sky.
	Atmosphere atmosphere{{0.91f, 0.8f, 0.61f}, {0.51f, 0.6f, 0.7f},   {0.35f, 0.38f, 0.3f},
						  {0.3f, 0.58f, 0.75f}, {0.89f, 0.92f, 0.84f}, {0.5f, 0.44f, 0.31f}};
	Color ambient;
	const Camera *main = Camera::Main(app);
	if (const Sky *sky = hasSky ? Sky::Current(app) : nullptr)
	{
		atmosphere = main ? sky->EvaluateAt(main->Position()) : sky->Evaluate();
		ambient = sky->ambient;
	}

	const Light *sun = nullptr;
	// The lowest identity wins, so the choice doesn't depend on the order in which the set is
	// walked.
	for (const Light *light : lights)
		if (light->kind != LightKind::Point && (!sun || light->Identity() < sun->Identity()))
			sun = light;
	Vector3 toSun = sun ? -sun->Self().Forward() : Vector3(0.0f, 1.0f, 0.0f);
	float strength = sun ? std::max(0.0f, sun->intensity) : 0.0f;
	// Fade out at the horizon to hide the switch between sun and moon.
	const float horizonFade = SmoothStep(0.0f, 0.05f, std::abs(toSun.y));
	// Below a height of 0.05 the light weakens, down to 0 exactly at the horizon.
	strength *= horizonFade;
	if (toSun.y < 0.0f) // at night the moon is the directional light
	{
		// Replaces the sun's strength, including its intensity. It also starts from 0 at the
		// horizon, so the two meet without a jump, and it is full once the sun is 0.15 below.
		strength = SmoothStep(0.0f, 0.15f, -toSun.y);
		// The moon stands opposite the sun. Its height is at least 0.19 before normalizing, so
		// moonlight never comes in quite flat.
		toSun = Normalized({-toSun.x, std::max(-toSun.y, 0.19f), -toSun.z});
	}
	const Color sunColor = sun ? sun->color : Color();
	now.toSun = Vector4(toSun, 0.0f);
	now.zenith = ToUniform(atmosphere.zenith);
	now.horizon = ToUniform(atmosphere.horizon);
	now.halo = ToUniform(atmosphere.halo, {}, horizonFade);
	now.sunlight = ToUniform(atmosphere.sunlight, sunColor);
	now.skylight = ToUniform(atmosphere.skylight, ambient);
	now.groundLight = ToUniform(atmosphere.groundLight, ambient);
	// A strength above 2 is cut off here, and the third value switches shadows on or off.
	now.air = {atmosphere.fog, std::min(strength, 2.0f), sun && sun->castsShadows ? 1.0f : 0.0f, atmosphere.emission};
	now.stars = {atmosphere.stars, 0.0f, 0.0f, 0.0f};
	// The first value is the distance of the listener's offset, the other three are its point in
	// the world.
	if (main)
		now.subject = {Length(main->listenerOffset), main->Self().ToWorld(main->listenerOffset)};
	// Must come before the return below: a new viewport needs its scheme even if no value changed,
	// and PickLamps also fills in the lamps that are compared there.
	SetMaterialScheme(PickLamps(atmosphere.lamplight, now));
	// Without shaders the new values aren't stored, so the first frame that has them still sees a
	// difference and uploads.
	if (std::memcmp(&now, uniforms.get(), sizeof now) == 0 || !graphics.HasShaders())
		return;
	*uniforms = now;
	// Ogre wants the direction in which light travels, so the vector is reversed. At night it
	// follows the moon.
	scene.getSceneNode("Sun")->setDirection(ToOgre(-toSun), Ogre::Node::TS_WORLD);
	UploadUniforms();
}

std::size_t SceneView::PickLamps(const Color &lamplight, LightingUniforms &to)
{
	const Camera *main = Camera::Main(app);
	std::vector<const Light *> lamps;
	for (const Light *light : lights)
		if (light->kind == LightKind::Point && light->intensity > 0.0f && light->range > 0.0f)
			lamps.push_back(light);
	// Measured from 4 units ahead of the camera, which favours lamps in view over those behind.
	const Vector3 eye = main ? main->Position() + main->Self().Forward() * 4.0f : Zero;
	// Sorts by the distance to the edge of the light: a lamp 10 away with range 8 comes before one
	// 5 away with range 1.
	std::ranges::sort(lamps, {}, [&](const Light *lamp) { return Distance(lamp->Position(), eye) - lamp->range; });
	// When lamplight is almost black, as it may be by day, no lamps are picked and the cheaper
	// default scheme applies.
	const bool areLit = lamplight.r + lamplight.g + lamplight.b > 0.01f;
	const std::size_t count = areLit ? std::min<std::size_t>(lamps.size(), maxPointLights) : 0;
	for (std::size_t i = 0; i < count; ++i)
	{
		to.lampPositions[i] = Vector4(lamps[i]->Position(), lamps[i]->range);
		to.lampColors[i] = ToUniform(lamplight, lamps[i]->color, lamps[i]->intensity);
	}
	for (std::size_t i = count; i < maxPointLights; ++i)
		to.lampPositions[i].w = 1.0f; // a range of 0 would divide by zero
	return count;
}

void SceneView::SetMaterialScheme(std::size_t lampCount)
{
	// No lamps use the default scheme, 1 or 2 use "Lamps", and 3 or 4 use "ManyLamps".
	const char *const scheme = lampCount == 0  ? Ogre::MaterialManager::DEFAULT_SCHEME_NAME.c_str()
							   : lampCount > 2 ? "ManyLamps"
											   : "Lamps";
	// Covers both kinds of viewport, as a texture camera has none on the window. The scheme is set
	// only where it differs.
	for (auto &[camera, view] : cameras)
		for (Ogre::Viewport *viewport :
			 {view->viewport, view->targetTexture ? view->targetTexture->getViewport(0) : nullptr})
			if (viewport && viewport->getMaterialScheme() != scheme)
				viewport->setMaterialScheme(scheme);
}

void SceneView::UploadUniforms() const
{
	const LightingUniforms &now = *uniforms;
	const auto shared = Ogre::GpuProgramManager::getSingleton().getSharedParameters("World");
	const std::pair<const char *, const Vector4 *> values[] = {{"toSun", &now.toSun},
															   {"zenith", &now.zenith},
															   {"horizon", &now.horizon},
															   {"halo", &now.halo},
															   {"sunlight", &now.sunlight},
															   {"skylight", &now.skylight},
															   {"groundLight", &now.groundLight},
															   {"air", &now.air},
															   {"stars", &now.stars},
															   {"subject", &now.subject}};
	// Passes four floats from x on, so the members of Vector4 must lie next to each other. The
	// names must match the shared parameters "World".
	for (const auto &[name, value] : values)
		shared->setNamedConstant(name, &value->x, 4);
	for (int i = 0; i < maxPointLights; ++i)
	{
		shared->setNamedConstant("lamp" + std::to_string(i), &now.lampPositions[i].x, 4);
		shared->setNamedConstant("lampColor" + std::to_string(i), &now.lampColors[i].x, 4);
	}
}

}
