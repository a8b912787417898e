#pragma once

#include <gmock/gmock.h>

#include "apps/all_classes/AllClasses.h"
#include "core/game/GameInstance.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "tests/support/InputDriver.h"
#include "ui/framework/dialogs/UISceneGlobal.h"

namespace Talvaro
{

// The game as it starts, with its persistent objects, standing in the scene `homeScene`.
class UiFixture : public testing::Test
{
protected:
	explicit UiFixture(const std::string &homeScene = "Blank", TestPeer::Files files = {})
		: peer(WithContent(std::move(files)))
	{
		peer->scenes.LoadNow("Start");
		GameInstance::Singleton()->homeScene.sceneName = homeScene;
		peer.Frames(20, 0.05);
	}

	static Application::Settings WithContent(TestPeer::Files files)
	{
		RegisterAllClasses();
		files.emplace_back("scenes/Blank.json", "{}");
		return TestPeer::GameContent(files);
	}

	std::string TextOf(const std::string &path) { return driver.Find(path).Get<Text>()->GetText(); }
	// The description in the message dialog; empty while it is hidden.
	static std::string Message()
	{
		UIMessageDialog &dialog = *UISceneGlobal::Singleton()->uiMessageDialog;
		return dialog.IsVisible() ? dialog.Description() : std::string();
	}

	TestPeer peer;
	InputDriver driver{peer};
};

}
