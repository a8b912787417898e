#pragma once

#include <string>

#include "engine/core/content/ILoadListener.h"
#include "engine/core/scene/Component.h"
#include "engine/visual/animation/SkeletalAnimation.h"

namespace Talvaro
{

// Makes its object follow a joint of the SkinnedRenderer on its parent. Where no poses are computed, it stays in the
// rig's rest pose.
class JointSocket : public Component, public ILoadListener
{
public:
	static void Describe(ClassInfo<JointSocket> &c);

	std::string joint;
	Vector3 offset = Zero, rotation = Zero; // in the joint's space; metres and degrees

	void OnLoaded(const Json &json, Loader &loader) override;

protected:
	void OnCreate() override;

private:
	friend class SkinnedRenderer;

	// `scale` is the character's height factor.
	void Place(const Skeleton::JointTransform &transform, float scale) const;

	int jointIndex = -1;
	Quaternion localRotation = IdentityRotation;
};

}
