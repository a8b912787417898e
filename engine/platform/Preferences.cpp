/*
 * Keeps settings in a map in memory, loaded from one JSON file at construction and written back as
 * a whole. Setters and Remove go through Set, which marks the store dirty only if something has
 * changed. A frame callback saves after a delay, and the destructor saves what is left. Save takes
 * a snapshot and leaves the disk write to the DataFolder.
 */
#include "engine/platform/Preferences.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/platform/DataFolder.h"

namespace Talvaro
{

namespace
{

constexpr const char *FileName = "preferences.json";
constexpr double secondsBetweenWrites = 5.0;

bool AreEqual(const Json &a, const Json &b)
{
	return a.GetKind() == b.GetKind() && a.AsInteger() == b.AsInteger() && a.AsNumber() == b.AsNumber() &&
		   a.AsString() == b.AsString();
}

}

Preferences::Preferences(Application &peer) : app(peer), folder(peer.Get<DataFolder>())
{
	if (const auto text = folder.Read(FileName))
	{
		const auto stored = Json::Parse(*text);
		if (stored && stored->IsObject())
			values.insert(stored->Members().begin(), stored->Members().end());
		else
			LogWarning("[Preferences] {} can't be read: using the defaults ({})", FileName,
					   stored ? "no object" : stored.Reason());
	}
	app.AddFrameCallback(FramePhase::End,
						 [this]
						 {
							 // Counts from the first unsaved change, so a value that changes every
							 // frame can't postpone the write forever: changes at 10 s and 14 s
							 // are saved in the first frame from 15 s on.
							 if (isDirty && app.clock.UnscaledTime() - dirtySince >= secondsBetweenWrites)
								 Save();
						 });
}

Preferences::~Preferences()
{
	Save();
}

void Preferences::Remove(const std::string &key)
{
	// Without this check, removing a missing key would mark the store dirty and cause a write.
	if (values.contains(key))
		Set(key, Json());
}

std::string Preferences::GetString(const std::string &key, const std::string &defaultValue) const
{
	const auto found = values.find(key);
	return found != values.end() && found->second.IsString() ? found->second.AsString() : defaultValue;
}

int Preferences::GetInt(const std::string &key, int defaultValue) const
{
	const auto found = values.find(key);
	return found != values.end() && found->second.IsInteger() ? static_cast<int>(found->second.AsInteger())
															  : defaultValue;
}

float Preferences::GetFloat(const std::string &key, float defaultValue) const
{
	const auto found = values.find(key);
	return found != values.end() && found->second.IsNumber() ? static_cast<float>(found->second.AsNumber())
															 : defaultValue;
}

void Preferences::SetString(const std::string &key, const std::string &value)
{
	Set(key, value);
}

void Preferences::SetInt(const std::string &key, int value)
{
	Set(key, value);
}

void Preferences::SetFloat(const std::string &key, float value)
{
	// JSON has no infinity or NaN, and NaN never equals itself, so it would count as a change on
	// every call. The old value stays.
	if (std::isfinite(value))
		Set(key, static_cast<double>(value));
}

void Preferences::Set(const std::string &key, Json value)
{
	if (value.IsNull())
		values.erase(key);
	else if (const auto [found, isNew] = values.try_emplace(key, value); !isNew)
	{
		if (AreEqual(found->second, value))
			return;
		found->second = std::move(value);
	}
	if (!isDirty)
		dirtySince = app.clock.UnscaledTime();
	isDirty = true;
}

void Preferences::Save()
{
	if (!isDirty)
		return;
	isDirty = false;
	// The text is built here, so the job never reads `values` on the I/O thread. After a failed
	// write, nothing is retried until another change leads to a save.
	folder.Enqueue(
		[&folder = folder, text = Json::Object({values.begin(), values.end()}).ToString(true)]
		{
			if (!folder.Write(FileName, text))
				LogWarning("[Preferences] Can't save: the latest changes will be lost on exit");
		});
}

}
