#pragma once

#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

// A minimal walking entity with fixed speeds and no character data.
class FigureEntity : public BaseGameEntity
{
public:
	static void Describe(ClassInfo<FigureEntity> &c);

	// Units per second.
	float moveSpeed = 3.2f;
	float sprintSpeed = 5.0f;
	float crouchSpeed = 1.3f;
	float crawlSpeed = 0.7f;
	float swimSpeed = 1.8f;
	bool canChangePosture = true;

	float GetMoveSpeed() const override;
	bool CanMove() const override { return true; }
	bool CanSprint() const override { return canChangePosture; }
	bool CanCrouch() const override { return canChangePosture; }
	bool CanCrawl() const override { return canChangePosture; }

protected:
	void EntityAwake() override;
};

}
