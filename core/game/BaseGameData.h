#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/language/Language.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

class Picture;

// Base of everything that save files, databases and messages refer to by data id: items, skills, characters, maps ...
class BaseGameData : public Asset
{
public:
	static void Describe(ClassInfo<BaseGameData> &c);

	std::string title;
	std::vector<LanguageData> titles; // in other languages
	std::string description;
	std::vector<LanguageData> descriptions;
	std::string category;
	Picture *icon = nullptr;

	// The asset's name, from which its data id is made: renaming an asset makes it another one for old saves.
	virtual std::string Id() const { return Name(); }
	// In the player's language.
	virtual std::string Title() const;
	virtual void SetTitle(std::string value) { title = std::move(value); }
	virtual std::string Description() const;
	virtual int DataId() const;
	static int MakeDataId(std::string_view id);

	bool Validate() override { return false; }
	// Registers the data that this one refers to.
	virtual void PrepareRelatesData() {}
};

}
