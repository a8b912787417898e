#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/language/Language.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

class Picture;

// Base class of the assets that save files, databases and messages reference by data id: items, skills, characters,
// maps and so on.
class BaseGameData : public Asset
{
public:
	static void Describe(ClassInfo<BaseGameData> &c);

	std::string title;
	std::vector<LanguageData> titles; // translations
	std::string description;
	std::vector<LanguageData> descriptions;
	std::string category;
	Picture *icon = nullptr;

	// The asset's name. The data id is its hash, so renaming an asset breaks references in existing saves.
	virtual std::string Id() const { return Name(); }
	// Localized.
	virtual std::string Title() const;
	virtual void SetTitle(std::string value) { title = std::move(value); }
	virtual std::string Description() const;
	virtual int DataId() const;
	static int MakeDataId(std::string_view id);

	bool Validate() override { return false; }
	// Registers the assets that this one references.
	virtual void PrepareRelatesData() {}
};

}
