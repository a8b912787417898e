#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/visual/animation/FigureKind.h"
#include "engine/visual/scene/Renderer.h"

namespace Talvaro
{

inline constexpr int DyeCount = 8; // of Dye, None included

// What makes one person differ from the next.
struct Appearance
{
	std::vector<std::string> pieces;
	std::array<Vector4, DyeCount * 2> dyes; // foot and top
	Build build;
	float height = 1.0f;
};

// A person or an animal who wears and holds things and moves in clips. With a seed it picks all that it isn't told.
class Figure : public Renderer
{
public:
	static void Describe(ClassInfo<Figure> &c);

	FigureKind *kind = nullptr;
	int seed = 0;                                   // 0: the usual looks
	float height = 0.0f, width = 0.0f, head = 1.0f; // 0: as the seed says
	std::vector<std::string> pieces;                // none: as the seed says
	std::map<std::string, std::vector<Color>> dyes; // by the names of Dye: foot and top
	std::string clip = "Idle";                      // played from the start
	float moment = -1.0f;                           // seconds into the clip at which it stands still; below 0 it moves
	float pace = 1.0f;                              // how fast clips run, for a gait that keeps up with the ground

	// For all of the body; a name that doesn't exist changes nothing. A clip with things in its hands brings them
	// along.
	void Play(const std::string &name);
	void Play(const std::string &name, float fade, float from = 0.0f);
	// For chest, head and arms, while the legs go on. Leaves by itself at its end.
	void PlayAbove(const std::string &name);
	void StopAbove();

	const std::vector<std::string> &Holds() const { return holds; }
	void Hold(std::vector<std::string> things);

	Appearance Appear() const;
	// None without a kind.
	Performer *GetPerformer();

	void OnCreate() override;

private:
	std::vector<std::string> holds;
	std::unique_ptr<Performer> performer;
};

}
