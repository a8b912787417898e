#include "ui/game/home/UICharacterList.h"

#include "character/records/CharacterLookups.h"
#include "character/records/PlayerCharacterData.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "character/stats/StatTotals.h"
#include "core/contracts/BaseGameSaveSystem.h"
#include "core/game/GameInstance.h"
#include "core/rules/Attribute.h"
#include "model/base/BaseCharacterModel.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "session/saves/PersistentCharacterData.h"
#include "session/saves/PlayCloudDataManager.h"
#include "session/saves/SaveFiles.h"
#include "ui/framework/dialogs/UISceneGlobal.h"

namespace Talvaro
{

void UICharacterList::Describe(ClassInfo<UICharacterList> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICharacterList::uiCharacterPrefab, &UICharacterList::uiCharacterContainer,
			 &UICharacterList::characterModelContainer, &UICharacterList::buttonStart, &UICharacterList::buttonDelete,
			 &UICharacterList::uiTextStart, &UICharacterList::uiTextConnecting, &UICharacterList::scoreAttribute,
			 &UICharacterList::eventOnNoCharacter, &UICharacterList::eventOnAbleToCreateCharacter,
			 &UICharacterList::eventOnNotAbleToCreateCharacter>();
}

void UICharacterList::Hide()
{
	// Only a window that was open: it also hides once at creation.
	if (auto *session = BaseGameNetworkManager::Singleton();
		session && !characters.empty() && session->IsClient() && !session->IsServer() && !session->IsClientConnected())
		session->StopClient();
	ClearCharacters();
	UIBase::Hide();
}

void UICharacterList::LoadCharacters()
{
	GameInstance *game = GameInstance::Singleton();
	if (game && game->SaveSystem() && !ShowCharacters(game->SaveSystem()->LoadCharacters()))
		game->showTut = true;
}

void UICharacterList::OnSelectCharacter(IPlayerCharacterData &character)
{
	SetActive(buttonStart, true);
	SetActive(buttonDelete, true);
	const auto found = std::ranges::find(characters, character.Id(), [](const Record &known) { return known->id; });
	selectedPlayerCharacterData = found != characters.end() ? *found : nullptr;
	previews.Select(character.Id());
}

void UICharacterList::OnClickStart()
{
	auto *session = LanRpgNetworkManager::Singleton();
	const PlayerCharacterData *selected = RequireSelectionToStart();
	if (!selected || !session || IsStarting())
		return;
	// It may have been played in another window since it was listed.
	SaveFiles &files = SaveFiles::Current();
	const auto held = files.LockCharacter(selected->id);
	if (!held)
		return;
	files.isCashLoaded = false;
	const auto saved = GameInstance::Singleton()->SaveSystem()->LoadCharacters();
	const auto current = std::ranges::find(saved, selected->id, &PlayerCharacterData::id);
	if (current == saved.end())
		return LoadCharacters();
	if (current->Level() <= 1 && current->Exp() == 0) // has never played: each race has its own tips
		GameInstance::Singleton()->showTut = true;
	EnsureKnownMap(session->selectedCharacter.emplace(*current));
	session->StartGame();
}

void UICharacterList::OnClickDelete()
{
	const PlayerCharacterData *selected = RequireSelectionToDelete();
	if (!selected || IsStarting())
		return;
	idToDelete = selected->id;
	UISceneGlobal::ShowMessageDialog(*this, {.title = Localize({"UI_CHARACTERS_DELETE_TITLE", "WARNING !!!!!!!!!"}),
											 .description = Localize(DeletionQuestion(idToDelete)),
											 .showButtonOkay = false,
											 .showButtonYes = true,
											 .showButtonCancel = true,
											 .onClickYes = [this] { OnClickDelete2(); }});
}

void UICharacterList::OnClickDelete2()
{
	std::string id = std::exchange(idToDelete, {});
	if (const PlayerCharacterData *selected = id.empty() ? RequireSelectionToDelete() : nullptr)
		id = selected->id;
	if (!id.empty())
		DeleteCharacter(id);
}

void UICharacterList::DeleteCharacter(const std::string &id)
{
	DeletePersistentCharacterData(id);
	if (IsVisible())
		LoadCharacters();
}

TextKey UICharacterList::DeletionQuestion(const std::string &id) const
{
	if (IsLastPersistentCharacter(id))
		return {"UI_CHARACTERS_DELETE_LAST", "If you delete all character, remaining cash data will be lost.\n"
											 "Are you sure to delete this last character???"};
	return {"UI_CHARACTERS_DELETE", "Are you sure to delete this character???"};
}

bool UICharacterList::CanCreateCharacter() const
{
	const std::size_t limit = GameInstance::Singleton()->maxCharacterSaves;
	return limit == 0 || characters.size() < limit;
}

bool UICharacterList::ShowCharacters(const std::vector<PlayerCharacterData> &saved)
{
	ClearCharacters();
	for (const PlayerCharacterData &character : saved)
		if (IsPlayable(character))
			characters.push_back(std::make_shared<PlayerCharacterData>(character));
	(CanCreateCharacter() ? eventOnAbleToCreateCharacter : eventOnNotAbleToCreateCharacter)();
	if (characters.empty())
	{
		eventOnNoCharacter();
		return false;
	}

	for (const Record &character : characters)
		if (BaseCharacterModel *model = previews.Add(character->id, *character))
		{
			model->SetEquipWeapons(*character->GetEquipWeapons());
			model->SetEquipItems(character->EquipItems());
		}
	list.Fill(characters, {.key = [](const Record &character) { return character->id; },
						   .canSelect = [&](const Record &character) { return previews.Contains(character->id); }});
	return true;
}

PlayerCharacterData *UICharacterList::RequireSelectionToStart() const
{
	if (!selectedPlayerCharacterData)
	{
		UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_NO_CHOSEN_CHARACTER_TO_START);
		LogWarning("Cannot start game, No chosen character");
	}
	return SelectedPlayerCharacterData();
}

PlayerCharacterData *UICharacterList::RequireSelectionToDelete() const
{
	if (!selectedPlayerCharacterData)
	{
		UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_NO_CHOSEN_CHARACTER_TO_DELETE);
		LogWarning("Cannot delete character, No chosen character");
	}
	return SelectedPlayerCharacterData();
}

void UICharacterList::OnShowing()
{
	Listen(buttonStart, &UICharacterList::OnClickStart);
	Listen(buttonDelete, &UICharacterList::OnClickDelete);
	Listen(list.OnSelect(),
		   [this](UICharacter &entry) { OnSelectCharacter(dynamic_cast<IPlayerCharacterData &>(*entry.Data())); });
	Listen(&PlayCloudDataManager::Instance(), &PlayCloudDataManager::onCollectScores, &UICharacterList::CollectScores);
	ClearCharacters();
	LoadCharacters();
	OnUpdate();
}

void UICharacterList::OnUpdate()
{
	const auto *session = BaseGameNetworkManager::Singleton();
	const bool isConnecting = IsStarting() && !session->IsServer();
	uiTextConnecting.SetActive(isConnecting);
	if (isConnecting)
		uiTextConnecting.Format("UI_CHARACTERS_CONNECTING", EscapeTags(session->networkAddress));
	if (selectedPlayerCharacterData)
		uiTextStart.Format("UI_CHARACTERS_PLAY_AS", EscapeTags(selectedPlayerCharacterData->characterName));
	for (Button *button : {buttonStart.Get(), buttonDelete.Get()})
		if (button)
			button->SetInteractable(!IsStarting());
}

void UICharacterList::ClearCharacters()
{
	list.Clear();
	previews.Clear();
	characters.clear();
	selectedPlayerCharacterData = nullptr;
	SetActive(buttonStart, false);
	SetActive(buttonDelete, false);
}

void UICharacterList::CollectScores(std::vector<CharacterScore> &scores) const
{
	for (const Record &character : characters)
	{
		CharacterScore &score = scores.emplace_back(CharacterScore{.level = character->Level()});
		for (const auto &[attribute, amount] : GetAttributes(*character, true, false))
			if (attribute == scoreAttribute)
				score.firstAttributeAmount = amount;
	}
}

bool UICharacterList::IsStarting()
{
	const auto *session = BaseGameNetworkManager::Singleton();
	return session && (session->IsClient() || session->IsServer());
}

}
