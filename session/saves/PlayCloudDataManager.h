#pragma once

#include <string>
#include <vector>

#include "core/contracts/UiServices.h"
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

// Backs up all local save files to the player's cloud storage, restores them, and reports two leaderboard scores. The
// operations are button handlers and report their outcome in message dialogs.
class PlayCloudDataManager : public Component
{
public:
	static void Describe(ClassInfo<PlayCloudDataManager> &c);

	// Returns the instance in the scene, creating one if necessary.
	static PlayCloudDataManager &Instance();

	std::string levelBoard = "levels", dayBoard = "days"; // leaderboard names

	// Raised before scores are reported. The character list appends one score per listed character.
	Event<std::vector<CharacterScore> &> onCollectScores;

	void OnClickSaveToCloud() { ConfirmSave(); }
	void OnClickLoadFromCloud() { ConfirmLoad(); }
	void ShowLeaderBoard() { ReportScores(); }
	void Login() { SignIn(); }
	void Login2();
	void DeleteSavedGame(const std::string &fileName) { DeleteFile(fileName); }

	bool isAuthenticated() const;
	// True while a cloud file is being written or read.
	bool IsProcessing() const { return isProcessing; }

private:
	Routine SignIn();
	Task<bool> EnsureSignedIn(); // if they can't be, a dialog tells the player
	Routine DeleteFile(std::string fileName);
	Routine ReportScores();
	Routine ConfirmSave();
	Routine SaveToCloud();
	Routine ConfirmLoad();
	// Returns the file's contents. On failure, shows a dialog and returns an empty string.
	Task<std::string> ReadCloudFile(std::string name);
	Routine LoadFromCloud(Task<std::string> manifest);
	void SayNothingToLoad() const;
	void SayIncomplete() const;
	void UpdateBestScores();
	GameServices &Services() const;
	void Say(std::string title, std::string description) const;    // with an OK button
	void ShowProgress(std::string title, std::string description); // with a Cancel button
	void Show(MessageDialog dialog) const;

	bool isProcessing = false;
	bool isCancelled = false; // the player has cancelled the running transfer
	int mxLv = 0;
	float mxDay = 0.0f;
};

}
