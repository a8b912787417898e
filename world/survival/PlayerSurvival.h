#pragma once

#include <array>
#include <optional>

#include "world/player/PlayerComponent.h"

namespace Talvaro
{

class ICharacterData;
class SunEntity;
class Text;

// A player's life under the sun. On the server they age with it, 100 points a day, and the days that they have lived
// call the night waves. On their own client it fills the HUD's read-outs and hides the map widgets whose items they
// don't carry.
// The ItemChecker_UI on the same object names those items.
class PlayerSurvival : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerSurvival> &c);

	static constexpr int AgeStepsPerHalfDay = 50;

	// Server: sets the clock to the time of day of a character's age.
	static void SetTimeOfDay(SunEntity &sun, const ICharacterData &character);

	// Owning client: the map items have been checked. Cleared by a respawn and by a warp.
	bool isitemChecked = false;

	float Age() const; // the total of the "Age" attribute
	// The age in days, shifted by less than half a day to the sun's time of day. It differs from the age for a player
	// who came to a world in which others play; the age itself stays, or travelling would make them older or younger.
	double Days() const;

	// Called by the entity in every frame.
	void Update();
	// Server: ages the player up to the sun's time of day. The dead don't age, so a respawn begins with it.
	void CatchUpWithSun();
	// Owning client: looks up the HUD's objects by their names. Called once the HUD exists.
	void FindHudObjects();
	// Owning client: in every frame, also for the dead.
	void ShowPlaceAndDay();

private:
	void KeepDaysAhead();
	void StartAgeing(SunEntity &sun);
	void UpdateWaves(SunEntity &sun);
	double WavePeriods() const;

	void ItemCheck();

	std::optional<double> daysAhead; // by which the day exceeds the age; none: not known yet
	int lastAge = 0;                 // the attribute's own points, in the last frame

	// Server.
	std::optional<double> sunTime; // up to which the player has aged, in halves of the day; none: not started
	double ageProgress = 0.0;      // towards the next point, as a fraction
	std::optional<int> lastWave;   // none: the current period's wave is still due

	// Owning client.
	Ref<Text> dayText, positionText;
	std::array<Ref<SceneObject>, 4> mapWidgets; // in the order of the ItemChecker_UI's items
	Ref<SceneObject> bigMap;
};

}
