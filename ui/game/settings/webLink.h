#pragma once

#include <string>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Opens the community's pages in the player's browser.
class webLink : public Component
{
public:
	static void Describe(ClassInfo<webLink> &c);

	std::string boardUrl, chatUrl;
	Ref<SceneObject> boardButton, chatButton; // hidden without an address

	void OpenBoard();
	void OpenChat();

protected:
	void OnCreate() override;
};

}
