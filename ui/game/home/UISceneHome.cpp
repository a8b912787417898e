#include "ui/game/home/UISceneHome.h"

#include "core/game/GameVersion.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "ui/framework/language/UILanguageText.h"
#include "ui/game/home/UICharacterList.h"
#include "ui/game/home/UILanConnection.h"

namespace Talvaro
{

namespace
{

class BuildText : public LanguageFollower
{
public:
	static void Describe(ClassInfo<BuildText> &c) { c.Base<Component>(); }

protected:
	void Apply() override { TextRef(this).Format({"UI_HOME_BUILD", "Build v{0}"}, GameVersion); }
};

}

void UISceneHome::Describe(ClassInfo<UISceneHome> &c)
{
	c.Base<UIHistory>();
	c.Fields<&UISceneHome::uiLanConnection, &UISceneHome::uiCharacterList>();
	c.Methods<&UISceneHome::OnClickSinglePlayer, &UISceneHome::OnClickHost, &UISceneHome::OnClickMultiplayer,
			  &UISceneHome::OnClickJoin, &UISceneHome::OnClickJoinDiscovery, &UISceneHome::OnClickExit>();
}

void UISceneHome::OnClickSinglePlayer()
{
	ChooseCharacter(GameStartType::SinglePlayer);
}

void UISceneHome::OnClickHost()
{
	ChooseCharacter(GameStartType::Host);
}

void UISceneHome::OnClickMultiplayer()
{
	Next(uiLanConnection);
}

void UISceneHome::OnClickJoin()
{
	if (!uiLanConnection)
		return;
	uiLanConnection->KeepNetworkAddress();
	Join(uiLanConnection->NetworkAddress());
}

void UISceneHome::OnClickJoinDiscovery()
{
	if (const auto endPoint = uiLanConnection ? uiLanConnection->GetSelectedRemoteEndPoint() : std::nullopt)
		Join(endPoint->address);
}

void UISceneHome::OnClickExit()
{
	App().Quit();
}

void UISceneHome::OnStart()
{
	const SceneObject *first = Self().Child(0);
	if (SceneObject *label = first ? first->Child(3) : nullptr)
		label->Add<BuildText>();
}

void UISceneHome::ChooseCharacter(GameStartType startType)
{
	if (auto *session = LanRpgNetworkManager::Singleton())
		session->startType = startType;
	Next(uiCharacterList);
}

void UISceneHome::Join(const std::string &address)
{
	if (auto *session = LanRpgNetworkManager::Singleton())
		session->networkAddress = address;
	ChooseCharacter(GameStartType::Client);
}

}
