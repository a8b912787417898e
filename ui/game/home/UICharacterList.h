#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "ui/character/stats/UICharacter.h"
#include "ui/game/home/PreviewStage.h"

namespace Talvaro
{

class Attribute;
class IPlayerCharacterData;
class PlayerCharacterData;
struct CharacterScore;

// The player's saved characters, the last played first, with a preview of the selected one. It starts the game in the
// way that the home menu has chosen, or deletes a character.
class UICharacterList : public UIBase
{
public:
	static void Describe(ClassInfo<UICharacterList> &c);

	Ref<UICharacter> uiCharacterPrefab;
	Ref<SceneObject> uiCharacterContainer;
	Ref<SceneObject> characterModelContainer;
	Ref<Button> buttonStart, buttonDelete; // active while a character is selected
	TextRef uiTextStart;                   // "Play as ..."
	TextRef uiTextConnecting;              // active while a client connects
	Attribute *scoreAttribute = nullptr;   // its total is reported to the leaderboard
	// Raised after loading.
	Event<> eventOnNoCharacter, eventOnAbleToCreateCharacter, eventOnNotAbleToCreateCharacter;

	BaseCharacterModel *SelectedModel() const { return previews.Selected(); }
	PlayerCharacterData *SelectedPlayerCharacterData() const { return selectedPlayerCharacterData.get(); }

	void Hide() override; // also gives up connecting
	virtual void LoadCharacters();
	bool CanCreateCharacter() const; // whether there is room for another one
	virtual void OnSelectCharacter(IPlayerCharacterData &character);
	virtual void OnClickStart();
	virtual void OnClickDelete();  // asks first
	virtual void OnClickDelete2(); // the deletion is confirmed

protected:
	// Replaces the list and selects the first. Characters of an unknown template or class are left out. Returns whether
	// any is listed.
	bool ShowCharacters(const std::vector<PlayerCharacterData> &saved);
	// The selected character; without one, tells the player and returns null.
	PlayerCharacterData *RequireSelectionToStart() const;
	PlayerCharacterData *RequireSelectionToDelete() const;
	virtual void DeleteCharacter(const std::string &id);
	virtual TextKey DeletionQuestion(const std::string &id) const; // says what is lost with this character

	void OnShowing() override;
	void OnUpdate() override;

private:
	using Record = std::shared_ptr<PlayerCharacterData>;

	void ClearCharacters();
	void CollectScores(std::vector<CharacterScore> &scores) const;
	static bool IsStarting();

	UISelectionList<UICharacter> list{*this, uiCharacterPrefab, uiCharacterContainer, UISelectionMode::Toggle};
	PreviewStage previews{characterModelContainer};
	std::vector<Record> characters;
	Record selectedPlayerCharacterData;
	std::string idToDelete; // of the character that the player was asked about
};

}
