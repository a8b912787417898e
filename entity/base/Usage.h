#pragma once

namespace Talvaro
{

// What a player can do with a thing now; see BaseGameEntity::TryGetUsage.
struct Usage
{
	const char *action = nullptr;    // the key of the prompt's text, such as "UI_HUD_TALK"; null: only a click uses it
	float reach = 0.0f;              // metres from the player to the thing's position
	const char *button = "Activate"; // the input button that uses it when it is near; else "PickUpItem" or "Loot"
	bool isPartner = false;          // somebody to talk or trade with, who stays selected
	double since = 0.0;              // unscaled time; when the action replaced another one, as "close" replaces "open"
};

}
