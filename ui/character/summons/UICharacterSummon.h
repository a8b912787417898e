#pragma once

#include <map>

#include "character/records/Shared.h"
#include "engine/ui/widgets/Image.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/UICountdown.h"

namespace Talvaro
{

class CharacterSummon;
class UICharacter;

// A pet, or the monsters that one skill has summoned: the first of them is shown, the others are counted.
class UICharacterSummon : public UIDataForCharacter<Shared<CharacterSummon>>
{
public:
	static void Describe(ClassInfo<UICharacterSummon> &c);

	UILocaleKeySetting formatKeyTitle = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeySummonRemainsDuration = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeySummonStack = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiTextTitle, uiTextRemainsDuration, uiTextStack;
	Ref<Image> imageIcon;
	Ref<UICharacter> uiCharacter; // the monster, while this client has it
	Event<> onTypeIsSkill, onTypeIsPet, onStackEntriesEmpty, onStackEntriesNotEmpty;

	float SummonRemainsDuration() const { return countdown.Remaining(); }

	// Also empties the stack.
	void Setup(Shared<CharacterSummon> value, CharacterRef owner, int index) override;
	void ClearStackingEntries();
	void AddStackingEntry(const Shared<CharacterSummon> &summon);
	void RemoveStackingEntry(std::uint32_t objectId);

	void OnClickUnSummon(); // pets only

protected:
	void UpdateData() override;
	void OnEnable() override;
	void OnUpdate() override;

private:
	void UpdateStack();
	void UpdateCountdown(float deltaTime);

	std::map<std::uint32_t, Shared<CharacterSummon>> stackingEntries; // by object id
	UICountdown countdown;
	std::uint32_t countedObjectId = 0;
};

class UICharacterSummonSelectionManager : public UISelectionManagerOf<UICharacterSummon>
{
};

}
