#pragma once

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

// A full-screen fade to and from black. It starts opaque.
class SimpleFade : public Widget
{
public:
	enum class FadeState
	{
		None = 0,
		FadeIn = 1,  // to black
		FadeOut = 2, // to transparent
	};

	static void Describe(ClassInfo<SimpleFade> &c);
	SimpleFade() { isHitTarget = false; }

	FadeState currentFadeState = FadeState::None;
	float fadeSpeed = 0.2f; // alpha per second

	void FadeIn() { currentFadeState = FadeState::FadeIn; }
	void FadeOut() { currentFadeState = FadeState::FadeOut; }
	float Alpha() const { return alpha; }

	void Paint(PaintContext &context, Vector2 size) override;

protected:
	void OnCreate() override;
	void OnUpdate() override;

private:
	float alpha = 1.0f;
};

}
