#pragma once

#include <map>
#include <string>

#include "engine/core/content/Json.h"

namespace Talvaro
{

class Application;
class DataFolder;

// What a player has set and the game remembers: app.Get<Preferences>(). Setting the same value again costs nothing, so
// it may be done every frame; changes reach the file every few seconds, with Save, and when the peer ends.
class Preferences
{
public:
	explicit Preferences(Application &app);
	~Preferences();

	bool Has(const std::string &key) const { return values.contains(key); }
	void Remove(const std::string &key);

	// The default, too, when there is a value of another kind.
	std::string GetText(const std::string &key, const std::string &orElse = {}) const;
	int GetInteger(const std::string &key, int orElse = 0) const;
	float GetNumber(const std::string &key, float orElse = 0.0f) const;

	void SetText(const std::string &key, const std::string &value);
	void SetInteger(const std::string &key, int value);
	void SetNumber(const std::string &key, float value);

	// Writes now what has changed.
	void Save();

private:
	void Set(const std::string &key, Json value);

	Application &app;
	DataFolder &folder;
	std::map<std::string, Json> values;
	double changedAt = 0.0; // unscaled time of the first change that is not written yet
	bool isChanged = false;
};

}
