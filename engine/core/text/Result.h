/*
 * Lets a function return either a value or the reason why there is none, held in one variant whose
 * index tells which; test the result before reading it.
 */
#pragma once

#include <string>
#include <utility>
#include <variant>

namespace Talvaro
{

// A human-readable reason for a failure.
struct Failure
{
	std::string reason;
};

// A value or a Failure; stands in for std::expected.
template <class T> class [[nodiscard]] Result
{
public:
	Result(T value) : content(std::in_place_index<0>, std::move(value)) {}
	Result(Failure failure) : content(std::in_place_index<1>, std::move(failure)) {}

	explicit operator bool() const { return content.index() == 0; }
	// Throws std::bad_variant_access on a failure, as Reason does on a success.
	T &operator*() { return std::get<0>(content); }
	const T &operator*() const { return std::get<0>(content); }
	T *operator->() { return &std::get<0>(content); }
	const T *operator->() const { return &std::get<0>(content); }
	const std::string &Reason() const { return std::get<1>(content).reason; }

private:
	std::variant<T, Failure> content;
};

}
