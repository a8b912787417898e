/*
 * Prepares application settings, from given files alone or on top of the game's content, and steps
 * the resulting peer frame by frame.
 */
#include "tests/support/TestPeer.h"

#include <algorithm>

namespace Talvaro
{

namespace
{

Application::Settings With(const TestPeer::Files &files, Application::Settings settings)
{
	settings.content = ContentFiles::Make(files);
	// 0 counts as unset and becomes 1; other seeds are kept.
	if (settings.seed == 0)
		settings.seed = 1;
	return settings;
}

}

TestPeer::TestPeer(const Files &files, Application::Settings settings) : TestPeer(With(files, std::move(settings))) {}

Application::Settings TestPeer::GameContent(const Files &more)
{
	Application::Settings settings;
	settings.content = ContentFiles::Open(ContentFiles::DefaultFolder());
	if (!more.empty())
		settings.content = ContentFiles::Make(more, settings.content);
	settings.seed = 1;
	return settings;
}

void TestPeer::Run(double seconds, double step)
{
	// The last frame is shortened to fit: 0.25 s in steps of 0.1 runs 0.1, 0.1 and 0.05. The
	// tolerance keeps rounding residue from adding a frame.
	for (; seconds > 1e-9; seconds -= step)
		Frame(std::min(step, seconds));
}

SceneObject &TestPeer::Make(const std::string &templateName)
{
	const PeerScope scope(*app);
	return Instantiate(*app->content.Template(templateName));
}

}
