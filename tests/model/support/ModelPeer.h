#pragma once

#include <gmock/gmock.h>

#include "apps/all_classes/AllClasses.h"
#include "character/records/CharacterBuff.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/WeaponType.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/visual/animation/AnimationSystem.h"
#include "engine/visual/animation/Animator.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "model/animation/BaseRemakeCharacterModel.h"
#include "model/base/CharacterModelManager.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

// A peer with the game's content and registries, for models without entities. It computes poses, as a client does.
class ModelPeer : public TestPeer
{
public:
	explicit ModelPeer(const Files &files = {}) : TestPeer((RegisterAllClasses(), GameContent(files)))
	{
		Make<GameInstance>("GameInstance").SetOnGameDataLoadedCallback([] {});
		App().Get<AnimationSystem>().computesPoses = true;
		Frame();
	}

	// A manager with this model template below it.
	CharacterModelManager &MakeCharacter(const std::string &model)
	{
		auto &manager = Make<CharacterModelManager>();
		Instantiate(*App().content.Template(model), {.parent = &manager.Self()});
		return manager;
	}

	// An empty name gives an empty slot.
	Shared<CharacterItem> Item(const std::string &name, int level = 1) const
	{
		return name.empty()
				   ? std::make_shared<CharacterItem>()
				   : CharacterItem::Create(*App().content.Find<BaseItem>(name), static_cast<std::int16_t>(level));
	}
	Shared<CharacterBuff> Buff(const std::string &skill, BuffType type = BuffType::SkillBuff) const
	{
		return CharacterBuff::Create(type, App().content.Find<BaseSkill>(skill)->DataId(), 1);
	}
};

// The name of the clip on an animator's layer, or "".
inline std::string ClipOn(const Animator &animator, int layer)
{
	return animator.CurrentClip(layer) ? animator.CurrentClip(layer)->name : "";
}

// The layers of the player's controller.
inline constexpr int BaseLayer = 0, CarryLayer = 1, ActionLayer = 3;

}
