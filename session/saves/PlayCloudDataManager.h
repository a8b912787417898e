#pragma once

#include <string>
#include <vector>

#include "core/contracts/MessageDialogs.h"
#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"
#include "engine/platform/DataFolder.h"

namespace Talvaro
{

class GameServices;

// One character's candidate scores for the leaderboards.
struct CharacterScore
{
	int level = 0;
	float firstAttributeAmount = 0.0f; // as shown in the first attribute row of the character list
};

// Copies all save files of this device to the player's cloud files and back, and reports two scores. Its operations are
// for buttons; they answer with messages.
class PlayCloudDataManager : public Component
{
public:
	static void Describe(ClassInfo<PlayCloudDataManager> &c);

	// The one in the scene, or a new one.
	static PlayCloudDataManager &Instance();

	std::string levelBoard = "levels", dayBoard = "days"; // names of the score boards

	// Raised before scores are reported. The character list appends one score per listed character.
	Event<std::vector<CharacterScore> &> onCollectScores;

	void OnClickSaveToCloud() { AskToSave(); }
	void OnClickLoadFromCloud() { AskToLoad(); }
	void ShowLeaderBoard() { ReportScores(); }
	void Login() { SignIn(); }
	void Login2();
	void DeleteSavedGame(const std::string &fileName) { DeleteFile(fileName); }

	bool isAuthenticated() const;
	// While a cloud file is being written or read.
	bool IsProcessing() const { return isProcessing; }

private:
	Routine SignIn();
	Routine DeleteFile(std::string fileName);
	Routine ReportScores();
	Routine AskToSave();
	Routine SaveToCloud();
	Routine AskToLoad();
	// The manifest's bytes, empty after a failure, which it has told.
	Task<std::string> LoadManifest();
	Routine LoadFromCloud(Task<std::string> manifest);
	void ReadCharacterData();
	GameServices &Services() const;
	void Say(std::string title, std::string description) const; // with an OK button
	void Show(MessageDialog dialog) const;

	bool isProcessing = false;
	int mxLv = 0;
	float mxDay = 0.0f;
};

}
