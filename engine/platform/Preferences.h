#pragma once

#include <map>
#include <string>

#include "engine/core/content/Json.h"

namespace Talvaro
{

class Application;
class DataFolder;

// Persistent key-value store for the player's settings: app.Get<Preferences>(). Setting an unchanged value causes no
// write, so it is safe every frame. Changes are flushed every few seconds, by Save and at shutdown.
class Preferences
{
public:
	explicit Preferences(Application &app);
	~Preferences();

	bool Has(const std::string &key) const { return values.contains(key); }
	void Remove(const std::string &key);

	// These return the default if the key is missing or holds another type.
	std::string GetString(const std::string &key, const std::string &defaultValue = {}) const;
	int GetInt(const std::string &key, int defaultValue = 0) const;
	float GetFloat(const std::string &key, float defaultValue = 0.0f) const;

	void SetString(const std::string &key, const std::string &value);
	void SetInt(const std::string &key, int value);
	void SetFloat(const std::string &key, float value);

	// Queues a write if anything has changed.
	void Save();

private:
	void Set(const std::string &key, Json value);

	Application &app;
	DataFolder &folder;
	std::map<std::string, Json> values;
	double dirtySince = 0.0; // unscaled time of the oldest unsaved change
	bool isDirty = false;
};

}
