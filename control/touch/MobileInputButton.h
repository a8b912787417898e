#pragma once

#include <string>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/ui/input/PointerEvents.h"

namespace Talvaro
{

// An on-screen button that holds a simulated input button down while any finger is on it. Disabling it lets go.
class MobileInputButton : public Component, public IPointerDown, public IPointerUp
{
public:
	static void Describe(ClassInfo<MobileInputButton> &c);

	std::string keyName;

	void OnPointerDown(const PointerEvent &event) override;
	void OnPointerUp(const PointerEvent &event) override;

protected:
	void OnDisable() override;

private:
	std::vector<int> pointers;
};

}
