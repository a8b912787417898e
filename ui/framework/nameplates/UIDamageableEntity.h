#pragma once

#include "ui/framework/nameplates/UIBaseGameEntity.h"
#include "ui/framework/widgets/UIGageValue.h"

namespace Talvaro
{

class DamageableEntity;

// A nameplate or target frame with hit points. It hides when the entity is dead.
class UIDamageableEntity : public UIBaseGameEntity
{
public:
	static void Describe(ClassInfo<UIDamageableEntity> &c);

	UIGageValue uiGageHp;

protected:
	bool ValidateToUpdateUI() override;
	void UpdateValues() override;
	void UpdateData() override;

private:
	Ref<DamageableEntity> damageable;
};

}
