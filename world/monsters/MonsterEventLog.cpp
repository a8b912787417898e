#include "world/monsters/MonsterEventLog.h"

#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"

namespace Talvaro
{

void MonsterEventLog::Describe(ClassInfo<MonsterEventLog> &c)
{
	c.Base<Component>();
}

// The subscriptions end with this component.
void MonsterEventLog::OnCreate()
{
	auto *monster = Get<MonsterCharacterEntity>();
	if (!monster)
		return;
	const auto log = [this](const char *event, const std::string &arguments = {})
	{ LogInfo("[{}] MonsterCharacterEntity.{}({})", Self().Name(), event, arguments); };
	const auto nameOf = [](IGameEntity *attacker) { return attacker ? attacker->Entity()->Self().Name() : "Nobody"; };

	monster->onStart.Add(this, [=] { log("Start"); });
	monster->onEnable.Add(this, [=] { log("OnEnable"); });
	monster->onDisable.Add(this, [=] { log("OnDisable"); });
	monster->onUpdate.Add(this, [=] { log("Update"); });
	monster->onSetup.Add(this, [=] { log("OnSetup"); });
	monster->onSetupNetElements.Add(this, [=] { log("SetupNetElements"); });
	monster->onNetworkDestroy.Add(this, [=](DestroyReason) { log("OnNetworkDestroy"); });
	monster->onReceiveDamage.Add(
		this,
		[=](IGameEntity *attacker, const CharacterItem *, const DamageAmounts &amounts, BaseSkill *skill, std::int16_t)
		{
			log("ReceiveDamage", fmt::format("{}, {}, {}", nameOf(attacker), amounts.Count(),
											 skill && skill->IsDebuff() ? skill->Name() : "No Debuff"));
		});
	monster->onReceivedDamage.Add(this, [=](IGameEntity *attacker, CombatAmountType, int damage)
								  { log("ReceivedDamage", fmt::format("{}, {}", nameOf(attacker), damage)); });
}

}
