// The physics to look at: bodies fall, slide and come to rest in the scene "Yard", walkers go their ways, and lines
// show colliders, the navigation mesh and the ways.
//   yard [--scene NAME] [--screenshot FILE [--after SECONDS]]      another scene is shown as it is

#include <cstring>
#include <string>
#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "engine/client/window/Client.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/PhysicsDrawing.h"
#include "engine/physics/dynamics3d/RigidBody.h"
#include "engine/physics/navigation/Navigation.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "engine/visual/scene/Line.h"

using namespace Talvaro;

namespace
{

// Draws with the scene's own lines, which it keeps and uses again.
class SceneLines final : public LinePainter
{
public:
	explicit SceneLines(Application &app) : root(SceneObject::Make(app, "Lines")) {}

	void Begin() { used = 0; }
	void Line(Vector3 from, Vector3 to, const Color &color) override
	{
		if (used == lines.size())
			lines.push_back(&SceneObject::Make(root.App(), "Line", &root).Add<Talvaro::Line>());
		Talvaro::Line &line = *lines[used++];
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
	std::vector<Talvaro::Line *> lines;
	std::size_t used = 0;
};

void DropThings(Application &app)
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

void SendWalkers(Application &app)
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

int main(int count, char **words)
{
	RegisterAllClasses();
	const auto option = [&](const char *name, const char *other)
	{
		for (int i = 1; i + 1 < count; ++i)
			if (std::strcmp(words[i], name) == 0)
				other = words[i + 1];
		return std::string(other);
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
		DropThings(app);
		SendWalkers(app);
	}

	SceneLines lines(app);
	app.AddWork(FramePart::Animation,
				[&]
				{
					lines.Begin();
					DrawPhysics(app, lines, Zero, 60.0f);
					lines.End();
				});
	const std::string picture = option("--screenshot", "");
	double after = 3.0;
	ParseNumber(option("--after", "3"), after);
	if (!picture.empty())
		app.AddWork(FramePart::End,
					[&]
					{
						if (app.clock.Time() < after)
							return;
						client.SavePicture(picture);
						app.Quit();
					});
	app.Run();
}
