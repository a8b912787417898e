/*
 * Ties an object to a joint of its parent's rig. Loading reports a missing rig or joint; creation
 * looks the joint up once and registers the socket with the renderer's skeleton owner; placing
 * turns the joint's transform into the object's local one.
 */
#include "engine/visual/animation/JointSocket.h"

#include "engine/core/object/Describe.h"
#include "engine/visual/animation/SkinnedRenderer.h"

namespace Talvaro
{

namespace
{

SkinnedRenderer *RiggedParentOf(const Component &socket)
{
	auto *renderer = socket.Self().Parent() ? socket.Self().Parent()->Get<SkinnedRenderer>() : nullptr;
	return renderer && renderer->rig ? renderer : nullptr;
}

}

void JointSocket::Describe(ClassInfo<JointSocket> &c)
{
	c.Base<Component>();
	c.MainField<&JointSocket::joint>();
	c.Fields<&JointSocket::offset, &JointSocket::rotation>();
}

void JointSocket::OnLoaded(const Json &json, Loader &loader)
{
	const SkinnedRenderer *renderer = RiggedParentOf(*this);
	if (!renderer)
		loader.ReportProblem(json, "a socket must be the child of an object with a SkinnedRenderer and a rig");
	else if (renderer->rig->GetSkeleton().FindJoint(joint) < 0)
		loader.ReportProblem(json, "the rig \"" + renderer->rig->Name() + "\" has no joint \"" + joint + '"');
}

void JointSocket::OnCreate()
{
	SkinnedRenderer *renderer = RiggedParentOf(*this);
	// With -1 the socket is never registered.
	jointIndex = renderer ? renderer->rig->GetSkeleton().FindJoint(joint) : -1;
	localRotation = FromEuler(rotation);
	if (jointIndex >= 0)
		renderer->SkeletonOwner().AddSocket(*this);
}

void JointSocket::Place(const Skeleton::JointTransform &transform, float scale) const
{
	// The offset turns with the joint, then the sum is scaled: an unturned joint at height 1.5,
	// offset 0.1 upwards, gives 1.76 at scale 1.1.
	Self().SetLocalPosition((transform.position + transform.rotation * offset) * scale);
	Self().SetLocalRotation(transform.rotation * localRotation);
}

}
