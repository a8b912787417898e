// A physics sample: drops rigid bodies into the scene "Yard", sends agents across it, and debug-draws the colliders,
// the navmesh and the paths.
//
//   yard [--scene NAME] [--screenshot FILE [--after SECONDS]]      other scenes get no bodies or agents

#include <cstring>
#include <string>
#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "engine/client/window/Client.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/PhysicsDebugDraw.h"
#include "engine/physics/dynamics3d/RigidBody.h"
#include "engine/physics/navigation/Navigation.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "engine/visual/scene/Line.h"

using namespace Talvaro;

namespace
{

// Debug drawing with a pool of line components.
class SceneDebugDrawer final : public DebugDrawer
{
public:
	explicit SceneDebugDrawer(Application &app) : root(SceneObject::Make(app, "Lines")) {}

	void Begin() { used = 0; }
	void DrawLine(Vector3 from, Vector3 to, const Color &color) override
	{
		if (used == lines.size())
			lines.push_back(&SceneObject::Make(root.App(), "Line", &root).Add<Line>());
		Line &line = *lines[used++];
		line.from = from;
		line.to = to;
		line.fromWidth = line.toWidth = 0.04f;
		line.fromColor = line.toColor = color;
		line.SetEnabled(true);
	}
	void End()
	{
		for (std::size_t i = used; i < lines.size(); ++i)
			lines[i]->SetEnabled(false);
	}

private:
	SceneObject &root;
	std::vector<Line *> lines;
	std::size_t used = 0;
};

void SpawnBodies(Application &app)
{
	for (int i = 0; i < 24; ++i)
	{
		SceneObject &object = SceneObject::Make(app, "Thing");
		object.SetPosition(
			{app.random.Range(-17.0f, 13.0f), app.random.Range(5.0f, 9.0f), app.random.Range(-8.0f, 11.0f)});
		if (i % 3 == 0)
			object.Add<BoxCollider>();
		else if (i % 3 == 1)
			object.Add<SphereCollider>();
		else
			object.Add<CapsuleCollider>();
		object.Add<RigidBody>();
	}
}

void SpawnAgents(Application &app)
{
	for (int i = 0; i < 8; ++i)
	{
		SceneObject &object = SceneObject::Make(app, "Walker");
		object.SetPosition({-4.0f + static_cast<float>(i), 0.0f, 12.0f});
		object.Add<CapsuleCollider>().SetShape({0, 0.9f, 0}, 0.35f, 1.8f, CapsuleAxis::Y);
		object.Add<NavigationAgent>().SetDestination({11.0f, 1.2f, -6.0f}); // through the gap and up the stairs
	}
}

}

int main(int argc, char **argv)
{
	RegisterAllClasses();
	const auto option = [&](const char *name, const char *value)
	{
		for (int i = 1; i + 1 < argc; ++i)
			if (std::strcmp(argv[i], name) == 0)
				value = argv[i + 1];
		return std::string(value);
	};
	Application::Settings settings;
	settings.seed = 3;
	settings.hasGraphics = true;
	Application app(settings);
	Client client(app, {});
	const std::string scene = option("--scene", "Yard");
	if (!app.scenes.LoadNow(scene))
		return 1;
	if (!app.Get<Navigation>().HasMesh())
		app.Get<Navigation>().Build();
	if (scene == "Yard")
	{
		SpawnBodies(app);
		SpawnAgents(app);
	}

	SceneDebugDrawer lines(app);
	app.AddFrameCallback(FramePhase::Animation,
						 [&]
						 {
							 lines.Begin();
							 DrawPhysicsDebug(app, lines, Zero, 60.0f);
							 lines.End();
						 });
	const std::string screenshot = option("--screenshot", "");
	double after = 3.0;
	ParseNumber(option("--after", "3"), after);
	if (!screenshot.empty())
		app.AddFrameCallback(FramePhase::End,
							 [&]
							 {
								 if (app.clock.Time() < after)
									 return;
								 client.SaveScreenshot(screenshot);
								 app.Quit();
							 });
	app.Run();
}
