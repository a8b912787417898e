/*
 * Adds a hit point gauge to the entity plate, with the damageable reference taken anew whenever
 * the data changes.
 */
#include "ui/framework/nameplates/UIDamageableEntity.h"

#include "entity/combat/DamageableEntity.h"

namespace Talvaro
{

void UIDamageableEntity::Describe(ClassInfo<UIDamageableEntity> &c)
{
	c.Base<UIBaseGameEntity>();
	c.Fields<&UIDamageableEntity::uiGageHp>();
}

bool UIDamageableEntity::ValidateToUpdateUI()
{
	return UIBaseGameEntity::ValidateToUpdateUI() && damageable && !damageable->IsDead();
}

void UIDamageableEntity::UpdateValues()
{
	UIBaseGameEntity::UpdateValues();
	uiGageHp.Update(damageable ? damageable->CurrentHp() : 0, damageable ? damageable->MaxHp() : 0);
}

void UIDamageableEntity::UpdateData()
{
	UIBaseGameEntity::UpdateData();
	damageable = dynamic_cast<DamageableEntity *>(Data().Get());
	// Only an indestructible entity loses its gauge; for one that isn't damageable, validation
	// hides the whole plate.
	uiGageHp.SetActive(!damageable || !damageable->IsIndestructible());
}

}
