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
constexpr double SecondsBetweenWrites = 5.0;

bool AreEqual(const Json &a, const Json &b)
{
	return a.What() == b.What() && a.Integer() == b.Integer() && a.Number() == b.Number() && a.Text() == b.Text();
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
			LogWarning("[Preferences] {} can't be read: all preferences are back at their defaults ({})", FileName,
					   stored ? "no object" : stored.Reason());
	}
	app.AddWork(FramePart::End,
				[this]
				{
					if (isChanged && app.clock.UnscaledTime() - changedAt >= SecondsBetweenWrites)
						Save();
				});
}

Preferences::~Preferences()
{
	Save();
}

void Preferences::Remove(const std::string &key)
{
	if (values.contains(key))
		Set(key, Json());
}

std::string Preferences::GetText(const std::string &key, const std::string &orElse) const
{
	const auto found = values.find(key);
	return found != values.end() && found->second.IsText() ? found->second.Text() : orElse;
}

int Preferences::GetInteger(const std::string &key, int orElse) const
{
	const auto found = values.find(key);
	return found != values.end() && found->second.IsInteger() ? static_cast<int>(found->second.Integer()) : orElse;
}

float Preferences::GetNumber(const std::string &key, float orElse) const
{
	const auto found = values.find(key);
	return found != values.end() && found->second.IsNumber() ? static_cast<float>(found->second.Number()) : orElse;
}

void Preferences::SetText(const std::string &key, const std::string &value)
{
	Set(key, value);
}

void Preferences::SetInteger(const std::string &key, int value)
{
	Set(key, value);
}

void Preferences::SetNumber(const std::string &key, float value)
{
	if (std::isfinite(value))
		Set(key, static_cast<double>(value));
}

void Preferences::Set(const std::string &key, Json value)
{
	if (value.IsNull())
		values.erase(key);
	else if (const auto [place, isNew] = values.try_emplace(key, value); !isNew)
	{
		if (AreEqual(place->second, value))
			return;
		place->second = std::move(value);
	}
	if (!isChanged)
		changedAt = app.clock.UnscaledTime();
	isChanged = true;
}

void Preferences::Save()
{
	if (!isChanged)
		return;
	isChanged = false;
	folder.Later(
		[&folder = folder, text = Json::Object({values.begin(), values.end()}).ToText(true)]
		{
			if (!folder.Write(FileName, text))
				LogWarning("[Preferences] The latest changes are lost when the game ends");
		});
}

}
