#pragma once

#include "core/language/LanguageManager.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

// The title of an entity template that game data knows only by an interface: a pet, a summon or a mount.
template <class Interface> std::string TemplateTitle(const Interface &entityTemplate)
{
	const auto *entity = dynamic_cast<const BaseGameEntity *>(&entityTemplate);
	return entity ? entity->Title() : LanguageManager::GetUnknowTitle();
}

}
