#pragma once

#include "character/records/CharacterData.h"
#include "character/records/CharacterHotkey.h"
#include "character/records/CharacterQuest.h"
#include "character/records/PlayerCharacterFields.h"

namespace Talvaro
{

// A player's character as plain data; see CharacterData.
class PlayerCharacterData : public CharacterData, public PlayerCharacterFields<PlainField>
{
public:
	std::string currentMapName;
	Vector3 currentPosition{0.0f};
	std::int32_t mountDataId = 0;
	Records<CharacterHotkey> hotkeys;
	Records<CharacterQuest> quests;

	PlayerCharacterData() = default;
	// A deep copy, safe to hand to another thread. CloneTo makes a shallow copy that shares the records.
	PlayerCharacterData(const PlayerCharacterData &other);
	PlayerCharacterData &operator=(const PlayerCharacterData &other);
	// A deep copy of any player character, such as an entity.
	explicit PlayerCharacterData(IPlayerCharacterData &character);

	const std::string &CurrentMapName() const override { return currentMapName; }
	void SetCurrentMapName(std::string value) override { currentMapName = std::move(value); }
	Vector3 CurrentPosition() const override { return currentPosition; }
	void SetCurrentPosition(Vector3 value) override { currentPosition = value; }
	std::int32_t MountDataId() const override { return mountDataId; }
	void SetMountDataId(std::int32_t value) override { mountDataId = value; }

	Records<CharacterHotkey> &Hotkeys() override { return hotkeys; }
	Records<CharacterQuest> &Quests() override { return quests; }

	// Serializes the whole character, including owner-only fields. Party, guild, guild role and shared guild experience
	// are omitted and read back as 0.
	void Serialize(NetWriter &writer);
	void Deserialize(NetReader &reader);

private:
	void CopyFrom(IPlayerCharacterData &character);
};

}
