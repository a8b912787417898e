#pragma once

#include <optional>
#include <vector>

#include "character/social/SocialCharacterData.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/UIGageValue.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;
class UICharacterBuffs;
class UICharacterClass;
class UISocialGroup;

struct UISocialCharacterData
{
	SocialCharacterData socialCharacter;
	Ref<BasePlayerCharacterEntity> characterEntity; // optional; only its buffs are shown
};

// A member of a party or guild, a friend or a search result. While it is in view it polls the character's presence.
class UISocialCharacter : public UISelectionEntry<UISocialCharacterData>
{
public:
	static void Describe(ClassInfo<UISocialCharacter> &c);

	UILocaleKeySetting formatKeyName = UIFormatKeys::UI_FORMAT_SIMPLE, formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	Ref<UISocialGroup> uiSocialGroup; // the window that lists it, which knows the leader
	TextRef uiTextName, uiTextLevel;
	UIGageValue uiGageHp, uiGageMp; // without text while the maximum is unknown
	Ref<UICharacterBuffs> uiCharacterBuffs;
	std::vector<Ref<SceneObject>> memberIsOnlineObjects, memberIsNotOnlineObjects;
	std::vector<Ref<SceneObject>> memberIsLeaderObjects, memberIsNotLeaderObjects;
	Ref<UICharacterClass> uiCharacterClass;

	const SocialCharacterData &Member() const { return Data().socialCharacter; }
	void OnClickSelectCharacter(); // selects the character in the world, if it is in sight
	virtual void Mirror(const UISocialCharacter &other);

protected:
	void UpdateData() override;
	void OnUpdate() override;

private:
	void UpdatePresence();

	std::optional<bool> isShownOnline;
};

class UISocialCharacterSelectionManager : public UISelectionManagerOf<UISocialCharacter>
{
};

// A character's name as a label shows it: literally, or the placeholder if it is empty.
std::string DisplayNameOf(const SocialCharacterData &member);

}
