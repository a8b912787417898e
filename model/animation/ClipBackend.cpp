/*
 * Chooses which of a model's clips an AnimationPlayer shows. SetClips files the clips under fixed
 * placeholder names, and PlayMove, called repeatedly with the current movement, picks a slot from
 * them. Hurt, jump, action and cast requests come in between, and PlayMove holds back while one of
 * them is playing. The `isDead` flag that PlayMove records also blocks those requests, so they
 * depend on its latest call.
 */
#include "model/animation/ClipBackend.h"

namespace Talvaro
{

namespace
{

// -1 without a direction. Diagonals come first, and forward wins over backward.
int DirectionOf(MovementState state)
{
	// If both sides are set, right wins. The result is an offset within a movement set, not a slot
	// of its own.
	const bool isRight = Has(state, MovementState::Right), isLeft = Has(state, MovementState::Left);
	if (Has(state, MovementState::Forward))
		return isRight ? ClipSlot::ForwardRight : isLeft ? ClipSlot::ForwardLeft : ClipSlot::Forward;
	if (Has(state, MovementState::Backward))
		return isRight ? ClipSlot::BackwardRight : isLeft ? ClipSlot::BackwardLeft : ClipSlot::Backward;
	return isRight ? ClipSlot::Right : isLeft ? ClipSlot::Left : -1;
}

// The idle slot and the first direction's slot of a movement set.
std::pair<int, int> MovementSetOf(const MovementInputs &inputs)
{
	// Water is tested first, so a crouching or crawling character under water still gets the swim
	// clips.
	if (Has(inputs.state, MovementState::IsUnderWater))
		return {ClipSlot::SwimIdle, ClipSlot::SwimMove};
	if (inputs.extraState == ExtraMovementState::IsCrawling)
		return {ClipSlot::CrawlIdle, ClipSlot::CrawlMove};
	if (inputs.extraState == ExtraMovementState::IsCrouching)
		return {ClipSlot::CrouchIdle, ClipSlot::CrouchMove};
	return {ClipSlot::Idle, inputs.extraState == ExtraMovementState::IsSprinting ? ClipSlot::Sprint : ClipSlot::Move};
}

}

ClipBackend::ClipBackend(AnimationPlayer &player, const ClipFadeLengths &fades, bool hasPostures)
	: player(&player), fades(fades), hasPostures(hasPostures)
{
}

void ClipBackend::SetClips(const CommonAnimations &animations)
{
	if (!player)
		return;
	for (int slot = 0; slot < ClipSlot::MovementCount; ++slot)
		player->SetClip(ClipSlot::PlaceholderName(slot), animations.clips[slot]);
	// Starts the idle on first use, without a fade, and leaves a clip that is already current
	// alone when the set changes later.
	if (player->CurrentName().empty())
		CrossFade(ClipSlot::Idle, 0.0f, WrapMode::Loop);
}

void ClipBackend::PlayMove(const MovementInputs &inputs)
{
	// Recorded even without a player, ahead of the return.
	isDead = inputs.isDead;
	if (!player)
		return;
	if (isDead)
	{
		// Compares the current name rather than asking whether the clip is playing, so that a
		// death clip that is still current is not started again by later calls.
		if (player->CurrentName() != ClipSlot::PlaceholderName(ClipSlot::Dead))
			CrossFade(ClipSlot::Dead, fades.deadClipFadeLength, WrapMode::Once);
		return;
	}
	if (IsActing() || IsPlaying(ClipSlot::Hurt) || IsPlaying(ClipSlot::Jump))
		return;
	// A model without a fall clip goes on to the movement clips below, even in the air.
	if (!Has(inputs.state, MovementState::IsGrounded) &&
		!(hasPostures && Has(inputs.state, MovementState::IsUnderWater)) &&
		player->GetClip(ClipSlot::PlaceholderName(ClipSlot::Fall)))
		return CrossFade(ClipSlot::Fall, fades.fallClipFadeLength, WrapMode::Loop);

	const auto [idle, move] = hasPostures ? MovementSetOf(inputs) : std::pair(ClipSlot::Idle, ClipSlot::Move);
	// Sprinting to the left tries Sprint + Left, then Sprint, then Move, then Idle. With just an
	// idle and a forward walking clip, Move is chosen. Without a direction the list holds idles
	// alone.
	const int direction = DirectionOf(inputs.state);
	// A creature with few clips falls back to its forward clip and its idle, so that it never stays in a pose.
	for (const int slot : direction < 0 ? std::array{idle, idle, ClipSlot::Idle, ClipSlot::Idle}
										: std::array{move + direction, move, ClipSlot::Move, ClipSlot::Idle})
		if (IsPlaying(slot) || player->GetClip(ClipSlot::PlaceholderName(slot)))
			return CrossFade(slot, direction < 0 ? fades.idleClipFadeLength : fades.moveClipFadeLength, WrapMode::Loop);
}

void ClipBackend::PlayHurt()
{
	// A second hit during the flinch changes nothing, because CrossFade skips a slot that is
	// playing.
	if (!isDead && !IsActing())
		CrossFade(ClipSlot::Hurt, fades.hurtClipFadeLength, WrapMode::Once);
}

void ClipBackend::PlayJump()
{
	if (!isDead && !IsActing())
		CrossFade(ClipSlot::Jump, fades.jumpClipFadeLength, WrapMode::Once);
}

void ClipBackend::BeginAction(const AnimationClip &clip, float, bool)
{
	// The speed and layer arguments have no effect here.
	Begin(ClipSlot::Action, &clip, WrapMode::Once);
}

void ClipBackend::EndAction()
{
	End(ClipSlot::Action);
}

void ClipBackend::BeginCast(const AnimationClip *clip, bool)
{
	// Loops, so the cast pose lasts until EndCast or another clip replaces it.
	Begin(ClipSlot::CastSkill, clip, WrapMode::Loop);
}

void ClipBackend::EndCast()
{
	End(ClipSlot::CastSkill);
}

bool ClipBackend::IsPlaying(int slot) const
{
	return player && player->IsPlaying(ClipSlot::PlaceholderName(slot));
}

bool ClipBackend::IsActing() const
{
	return IsPlaying(ClipSlot::Action) || IsPlaying(ClipSlot::CastSkill);
}

void ClipBackend::CrossFade(int slot, float fadeLength, WrapMode wrapMode)
{
	if (player && !IsPlaying(slot))
		player->CrossFade(ClipSlot::PlaceholderName(slot), fadeLength, wrapMode);
}

void ClipBackend::Begin(int slot, const AnimationClip *clip, WrapMode wrapMode)
{
	if (!player || isDead)
		return;
	// The clip must be set before the fade, which finds it by name. The fade goes straight to the
	// player, because the member CrossFade would drop a second action while the first still plays
	// under the same name.
	player->SetClip(ClipSlot::PlaceholderName(slot), clip);
	player->CrossFade(ClipSlot::PlaceholderName(slot), fades.actionClipFadeLength, wrapMode);
}

void ClipBackend::End(int slot)
{
	// If another clip has taken over, such as death or a newer cast, a late end must not pull the
	// model back to idle.
	if (player && player->CurrentName() == ClipSlot::PlaceholderName(slot))
		CrossFade(ClipSlot::Idle, fades.idleClipFadeLength, WrapMode::Loop);
}

}
