#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Logs the events of the monster on its object, including one line per frame. A debugging aid, and an example of how
// to extend an entity through its events: add it to a monster's template.
class MonsterEventLog : public Component
{
public:
	static void Describe(ClassInfo<MonsterEventLog> &c);

protected:
	void OnCreate() override;
};

}
