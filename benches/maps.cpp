// What a walk through Map01 and its loading cost, compared with the still view of a small scene. Starts Xvfb if there
// is no display. It also takes the screenshots by which the maps are judged.
//
//   bench_maps [--baseline SCENE]
//   bench_maps --first-walks
//   bench_maps --screenshots SCENE FOLDER [VIEW...]
//
// A view is "x,y,z,yaw,pitch,time" with the time of day from 0 (day) to 1 (night). Without views it takes twelve from
// behind a figure at random walkable points.

#include <filesystem>
#include <fstream>

#include <fmt/format.h>

#include "apps/all_classes/AllClasses.h"
#include "benches/BenchReport.h"
#include "core/game/GameInstance.h"
#include "engine/client/window/Client.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/core/text/Log.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/navigation/Navigation.h"
#include "engine/visual/animation/CharacterRig.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Light.h"
#include "engine/visual/scene/Sky.h"

using namespace Talvaro;

namespace
{

// The game's content and that of benches/content, which holds the small scene.
std::shared_ptr<const ContentFiles> BenchContent()
{
	namespace fs = std::filesystem;
	const fs::path folder = fs::path(ContentFiles::DefaultFolder()) / "../benches/content";
	std::vector<std::pair<std::string, std::string>> files;
	for (const fs::directory_entry &entry : fs::recursive_directory_iterator(folder))
		if (std::ifstream file(entry.path()); entry.path().extension() == ".json")
			files.emplace_back(entry.path().lexically_relative(folder),
							   std::string(std::istreambuf_iterator<char>(file), {}));
	return ContentFiles::Make(files, ContentFiles::Open(ContentFiles::DefaultFolder()));
}

// A window on a scene, with a camera and a figure of its own.
class Stage
{
public:
	Stage(const std::string &scene, int width, int height)
		: app({.content = BenchContent(), .seed = 1, .hasGraphics = true}),
		  client(app, {.width = width, .height = height, .hasSound = false})
	{
		// The creatures in a map need the game data. The callback replaces the way to the home scene.
		Instantiate(*app.content.Template<GameInstance>("GameInstance")).SetOnGameDataLoadedCallback([] {});
		app.Frame(0.016);

		const double start = ProcessCpuTime();
		if (!app.scenes.LoadNow(scene))
			std::exit(1);
		camera = &SceneObject::Make(app, "Camera");
		camera->SetTag("MainCamera");
		for (Camera *other : Camera::All(app))
		{
			camera->SetPositionAndRotation(other->Position(), other->Rotation());
			other->Self().SetActive(false);
		}
		camera->Add<Camera>().fieldOfView = 52.0f;
		figure = &SceneObject::Make(app, "Figure");
		figure->Add<SkinnedRenderer>().rig = app.content.Find<CharacterRig>("Human");
		figure->SetPosition(Place("Start"));
		app.Frame(0.016);
		loadSeconds = ProcessCpuTime() - start;
	}

	Vector3 Place(const std::string &name)
	{
		const SceneObject *places = app.scenes.Find("Places");
		return places && places->Child(name) ? places->Child(name)->Position() : Zero;
	}

	// Puts the figure on the ground and the camera behind it as the game does, in front of any wall.
	void Follow(Vector3 position, float yaw)
	{
		PhysicsWorld &physics = app.Get<PhysicsWorld>();
		if (const auto ground = physics.Raycast(position + Up * 1.5f, -Up, 6.0f, MaskOf(0)))
			position = ground->point;
		figure->SetPositionAndRotation(position, FromEuler({0.0f, yaw, 0.0f}));
		const Quaternion rotation = FromEuler({7.0f, yaw, 0.0f});
		const Vector3 target = position + Up * 1.9f, back = rotation * -Forward;
		const auto wall = physics.Raycast(target, back, 6.5f, MaskOf(0));
		camera->SetPositionAndRotation(target + back * (wall ? wall->distance - 0.5f : 6.0f), rotation);
		camera->Get<Camera>()->listenerOffset = camera->ToLocal(target);
	}

	void SetTimeOfDay(float time)
	{
		Sky *sky = Sky::Current(app);
		if (!sky || !sky->night)
			return;
		sky->blend = time;
		for (Light *light : app.scenes.All<Light>())
			if (light->kind == LightKind::Directional)
				light->Self().SetEulerAngles({time < 0.5f ? 36.0f - 56.0f * time : 44.0f - 72.0f * time, 40.0f, 0.0f});
	}

	double Frame()
	{
		const double start = ProcessCpuTime();
		app.Frame(0.016);
		return ProcessCpuTime() - start;
	}

	void Screenshot(const std::string &folder, int number)
	{
		for (int i = 0; i < 15; ++i) // until the land stands in full detail
			app.Frame(0.1);
		client.SaveScreenshot(fmt::format("{}/{:02}.png", folder, number));
		fmt::print("{:02}: at {:.0f},{:.0f},{:.0f},{:.0f}: {} triangles, {} draw calls\n", number, camera->Position().x,
				   camera->Position().y, camera->Position().z, camera->EulerAngles().y, client.Stats().triangles,
				   client.Stats().drawCalls);
	}

	Application app;
	Client client;
	SceneObject *camera = nullptr, *figure = nullptr;
	double loadSeconds = 0.0;
};

void TakeScreenshots(const std::string &scene, const std::string &folder, const std::vector<std::string> &views)
{
	Stage stage(scene, 800, 450);
	int number = 0;
	for (const std::string &view : views)
	{
		Vector3 position = Zero, angles = Zero;
		float time = 0.0f;
		std::sscanf(view.c_str(), "%f,%f,%f,%f,%f,%f", &position.x, &position.y, &position.z, &angles.y, &angles.x,
					&time);
		stage.camera->SetPositionAndRotation(position, FromEuler(angles));
		stage.SetTimeOfDay(time);
		stage.Screenshot(folder, number++);
	}
	Random random(std::random_device{}());
	const Vector3 start = stage.Place("Start");
	std::vector<Vector3> corners;
	for (int attempt = 0; views.empty() && number < 12 && attempt < 5000; ++attempt)
	{
		const Vector2 spot = random.InCircle() * 100.0f;
		const auto ground = stage.app.Get<PhysicsWorld>().Raycast({spot.x, 100.0f, spot.y}, -Up, 100.0f, MaskOf(0));
		if (!ground || stage.app.Get<Navigation>().FindPath(start, ground->point, corners) != PathStatus::Complete ||
			Distance(corners.back(), ground->point) > 0.5f)
			continue;
		stage.Follow(ground->point, random.Range(0.0f, 360.0f));
		stage.SetTimeOfDay(number < 9 ? 0.0f : number < 11 ? 0.5f : 1.0f);
		stage.Screenshot(folder, number++);
	}
}

// Along the navmesh, from place to place. `drawFrame` returns the frame's time.
template <class Frame> std::vector<double> Walk(Stage &stage, float stride, Frame drawFrame)
{
	std::vector<double> frames;
	Vector3 position = stage.Place("Start");
	std::vector<Vector3> corners;
	for (const SceneObject *place : stage.app.scenes.Find("Places")->Children())
	{
		stage.app.Get<Navigation>().FindPath(position, place->Position(), corners);
		for (const Vector3 &corner : corners)
			while (Distance(position, corner) > stride)
			{
				position = MoveTowards(position, corner, stride);
				stage.Follow(position, ToEuler(LookRotation(corner - position)).y);
				frames.push_back(drawFrame());
			}
	}
	if (frames.empty())
		throw std::runtime_error("no navigation mesh: run the program navmesh");
	return frames;
}

// From place to place, as those who respawn or take a portal. `drawFrame` returns the frame's time.
template <class Frame> std::vector<double> Jump(Stage &stage, Frame drawFrame)
{
	std::vector<double> frames;
	for (const SceneObject *place : stage.app.scenes.Find("Places")->Children())
	{
		stage.Follow(place->Position(), 0.0f);
		for (int i = 0; i < 30; ++i)
			frames.push_back(drawFrame());
	}
	return frames;
}

// The main thread's slowest frame, in ms, while somebody first sees a map.
template <class Play> double SlowestFrame(const char *scene, Play play)
{
	std::vector<double> slowest;
	for (int round = 0; round < 3; ++round)
	{
		Stage stage(scene, 1280, 720);
		stage.Follow(stage.Place("Start"), 0.0f); // loading ends with the figure in view and all shaders compiled
		for (int i = 0; i < 40; ++i)
			stage.Frame();
		slowest.push_back(
			std::ranges::max(play(stage, [&] { return MeasureThreadCpu([&] { stage.app.Frame(0.016); }); })));
	}
	return Median(slowest) * 1e3;
}

int BenchFirstWalks()
{
	BenchReport report;
	for (const char *scene : {"Map01", "Map02", "Dungeon01"})
	{
		report.Add(fmt::format("first walk round {}: ms of the slowest frame", scene).c_str(),
				   SlowestFrame(scene, [](Stage &stage, auto drawFrame) { return Walk(stage, 0.5f, drawFrame); }), 4.0);
		report.Add(fmt::format("first jumps across {}: ms of the slowest frame", scene).c_str(),
				   SlowestFrame(scene, [](Stage &stage, auto drawFrame) { return Jump(stage, drawFrame); }), 8.0);
	}
	return report.Status();
}
}

int main(int argc, char **argv)
{
	EnsureDisplay(argv);
	SetLogLevel(LogLevel::Error);
	RegisterAllClasses();
	const std::vector<std::string> arguments(argv + 1, argv + argc);
	if (arguments.size() >= 3 && arguments[0] == "--screenshots")
	{
		TakeScreenshots(arguments[1], arguments[2], {arguments.begin() + 3, arguments.end()});
		return 0;
	}

	if (arguments == std::vector<std::string>{"--first-walks"})
		return BenchFirstWalks();

	const std::string baseline = arguments.size() == 2 && arguments[0] == "--baseline" ? arguments[1] : "Meadow";
	std::vector<double> frames, loads, baselineFrames, baselineLoads;
	for (int round = 0; round < 3; ++round)
	{
		{
			Stage stage(baseline, 1280, 720);
			baselineLoads.push_back(stage.loadSeconds);
			for (int i = 0; i < 20; ++i)
				baselineFrames.push_back(stage.Frame());
		}
		Stage stage("Map01", 1280, 720);
		loads.push_back(stage.loadSeconds);
		std::ranges::copy(Walk(stage, 12.0f, [&] { return stage.Frame(); }), std::back_inserter(frames));
	}
	BenchReport report;
	report.Add("median frame of a walk round Map01 / small scene", Median(frames) / Median(baselineFrames), 1.5);
	report.Add("loading Map01 up to its first frame / small scene", Median(loads) / Median(baselineLoads), 2.0);
	// Mesa accepts these draw calls, but neither transforms nor rasterizes.
	const int status = std::system(fmt::format("GALLIUM_NOOP=1 '{}' --first-walks", argv[0]).c_str());
	return report.Status() | (status != 0);
}
