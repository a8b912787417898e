/*
 * Turns object graphs into one byte string and back. On the writing side, members go into one
 * buffer while their names and types collect in side buffers, and WriteClass joins the two only
 * where the class layout is not already known; referenced objects wait in a queue that Finish
 * empties. On the reading side, the constructor parses the whole input into flat tables of values,
 * nodes and strings, linked by index or id. Typed reads then look members up by name in these
 * tables, so references may point forward. The parsed text consists of views into the reader's own
 * copy of the input.
 */
#include "session/saves/SaveStream.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include <fmt/core.h>

namespace Talvaro
{

using namespace SaveFormat;

namespace
{

constexpr std::string_view libraryName = "Talvaro";
// Parsing recurses once per level, so this also bounds the use of the call stack.
constexpr int maxNestingDepth = 100; // inline objects only; references do not count
constexpr std::size_t expansionAllowance = 16 << 20;

// The size in bytes, or 0 for variable-length types.
std::size_t SizeOf(SavePrimitive type)
{
	switch (type)
	{
	case SavePrimitive::Bool:
	case SavePrimitive::Byte:
	case SavePrimitive::Int8:
		return 1;
	case SavePrimitive::Int16:
	case SavePrimitive::UInt16:
		return 2;
	case SavePrimitive::Int32:
	case SavePrimitive::UInt32:
	case SavePrimitive::Float:
		return 4;
	case SavePrimitive::Int64:
	case SavePrimitive::UInt64:
	case SavePrimitive::Double:
	case SavePrimitive::TimeSpan:
	case SavePrimitive::Date:
		return 8;
	// Char, Decimal and String land here, but so does any undefined type byte cast from the input.
	// ReadPrimitive tells them apart and fails on the latter.
	default:
		return 0;
	}
}

}

// `name` is declared before `indexOffset`, so its size already includes the "_[" when the offset
// is taken from it.
Detail::ElementNames::ElementNames(std::string_view list) : name(std::string(list) + "_["), indexOffset(name.size())
{
	// A 64-bit index has up to 20 digits, which leaves one character for the bracket.
	name.resize(indexOffset + 21); // the longest index and the closing bracket
}

std::string_view Detail::ElementNames::operator[](std::size_t index)
{
	// Overwrites the previous index in place, hence the short life of the returned view. The last
	// character is kept out of the range so that the bracket fits even after 20 digits.
	char *end = std::to_chars(&name[indexOffset], &name.back(), index).ptr;
	*end = ']';
	return {name.data(), end + 1};
}

// The pieces must not point into this buffer, since growing may move it and the shift overwrites
// it.
void Detail::ByteBuffer::Replace(std::size_t offset, std::size_t count, std::initializer_list<std::string_view> pieces)
{
	std::size_t newCount = 0;
	for (const std::string_view piece : pieces)
		newCount += piece.size();
	// Asks for room for all new bytes without deducting the replaced ones, which is simpler and at
	// most reserves a little too much.
	if (storage.size() - size < newCount)
		Grow(newCount);
	char *target = storage.data() + offset;
	// The tail moves before the pieces are copied, or they would overwrite it. Source and target
	// can overlap, which memcpy does not allow.
	std::memmove(target + newCount, target + count, size - offset - count);
	for (const std::string_view piece : pieces)
		target += piece.copy(target, piece.size());
	size = size - count + newCount;
}

void Detail::ByteBuffer::Grow(std::size_t count)
{
	storage.resize(size + count + 4096); // one page at a time, as resize zero-fills; capacity still doubles
}

void SaveWriter::Begin()
{
	// Truncating keeps the storage, so a reused writer does not allocate it again.
	for (Detail::ByteBuffer *part : {&bytes, &names, &types, &typeInfos})
		part->Truncate(0);
	// Ids 1 and 2 belong to the root and the library, so NextId hands out 3 first.
	lastId = LibraryId;
	layouts.clear();
	pending.clear();
	// The keys hold object addresses, which could belong to different objects in the next graph.
	ids.clear();
	strings.clear();
	bytes.Put(Header, RootId, std::int32_t{-1}, std::int32_t{1}, std::int32_t{0});
	bytes.Put(Library, LibraryId, libraryName);
}

std::string_view SaveWriter::Finish()
{
	// Writing an object can queue more, so the loop runs until nothing new appears. The entry is
	// removed only after its call, because it owns the running function; appending to a deque does
	// not move it.
	for (; !pending.empty(); pending.pop_front())
		pending.front()(*this);
	bytes.Put(End);
	return bytes.From(0);
}

// The pointer stays valid while nested objects add layouts, as a deque does not move its elements
// when it grows at the end. WriteObject relies on this.
const SaveWriter::Layout *SaveWriter::FindLayout(std::string_view className) const
{
	const auto found = std::ranges::find(layouts, className, &Layout::className); // about a dozen entries
	return found == layouts.end() ? nullptr : &*found;
}

// Nested objects cut their own entries off again when done, so everything from these offsets to
// the end belongs to this object. Equal types imply an equal member count, as each member has one
// type byte.
bool SaveWriter::MatchesLayout(const Layout &layout, const Members &members) const
{
	return names.From(members.firstName) == layout.names && types.From(members.firstType) == layout.types &&
		   typeInfos.From(members.firstTypeInfo) == layout.typeInfos;
}

void SaveWriter::WriteClass(std::int32_t id, std::string_view name, bool isSystemClass, const Members &members,
							std::size_t firstValue)
{
	// These views point into the side buffers, which nothing here appends to, so they last until
	// Replace has copied them.
	const std::string_view ownNames = names.From(members.firstName), ownTypes = types.From(members.firstType),
						   ownTypeInfos = typeInfos.From(members.firstTypeInfo);
	if (id != RootId && !FindLayout(name)) // the root's layout is huge and never reused
		layouts.push_back({name, std::string(ownNames), std::string(ownTypes), std::string(ownTypeInfos), id});
	Detail::ByteBuffer head, library;
	head.Put(isSystemClass ? SystemClass : Class, id, name, members.count);
	if (!isSystemClass)
		library.Put(LibraryId);
	// Replaces the 9-byte ClassWithId header (tag and two ids), or inserts at the start if none
	// was written, where the count is 0. The values already written move behind the metadata. The
	// order of the pieces is the one ReadClass expects.
	bytes.Replace(members.start, firstValue - members.start,
				  {head.From(0), ownNames, ownTypes, ownTypeInfos, library.From(0)});
}

// The first use of a text is written inline with a new id, and later uses only refer to that id.
void SaveWriter::WriteString(const std::string &text)
{
	const auto [entry, isNew] = strings.try_emplace(text);
	if (isNew)
	{
		entry->second = NextId();
		bytes.Put(StringRecord, entry->second, std::string_view(text));
	}
	else
		bytes.Put(ReferenceRecord, entry->second);
}

// Writes only the head of a one-dimensional array. The caller must follow it with exactly `count`
// inline objects.
void SaveWriter::BeginRecords(std::int32_t id, std::string_view className, std::size_t count)
{
	bytes.Put(GeneralArray, id, std::uint8_t{0}, std::int32_t{1}, static_cast<std::int32_t>(count));
	bytes.Put(SaveFormat::ClassType, className, LibraryId);
}

// Must run before the object's header is written, because `start` marks where WriteClass puts the
// full record.
SaveWriter::Members::Members(SaveWriter &owner)
	: writer(owner), start(owner.bytes.Size()), firstName(owner.names.Size()), firstType(owner.types.Size()),
	  firstTypeInfo(owner.typeInfos.Size())
{
}

// The type differs from that of a set reference, so an object with a null here does not match the
// layout of one without, and gets its own full class record.
void SaveWriter::Members::None(std::string_view name)
{
	Member(name, ObjectType);
	writer.bytes.Put(NullRecord);
}

void SaveWriter::Members::Int32Array(std::string_view name, const std::vector<std::int32_t> &numbers)
{
	Member(name, PrimitiveArrayType, SavePrimitive::Int32);
	const std::int32_t id = writer.NextId();
	writer.bytes.Put(ReferenceRecord, id);
	// Captures the vector by reference, so it must stay alive and unchanged until Finish has run.
	// Records, in contrast, moves its elements into the queue entry.
	writer.pending.push_back(
		[id, &numbers](SaveWriter &writer)
		{
			writer.bytes.Put(PrimitiveArray, id, static_cast<std::int32_t>(numbers.size()), SavePrimitive::Int32);
			for (const std::int32_t number : numbers)
				writer.bytes.Put(number);
		});
}

// `unread` views the member, not the moved-from parameter's text. It is declared after `bytes` and
// therefore initialized after it.
SaveReader::SaveReader(std::string file) : bytes(std::move(file)), unread(bytes)
{
	ReadFile();
}

// Keeps the first reason, as later errors are often just its consequences. Emptying the input
// makes every further read of at least one byte come back empty, which ends the parsing loops.
void SaveReader::Fail(std::string reason)
{
	if (!failure.empty())
		return;
	failure = std::move(reason);
	unread = {};
}

std::string_view SaveReader::ReadBytes(std::size_t size)
{
	if (unread.size() < size)
	{
		Fail("it ends too early");
		return {};
	}
	const std::string_view taken = unread.substr(0, size);
	unread.remove_prefix(size);
	return taken;
}

std::string_view SaveReader::ReadString()
{
	// Seven bits per byte, lowest group first, with the high bit set while more follow: 0xAC 0x02
	// gives 44 + (2 << 7) = 300. Five bytes at most.
	std::uint64_t size = 0;
	for (int shift = 0; shift < 35; shift += 7)
	{
		const auto part = ReadNumber<std::uint8_t>();
		size |= static_cast<std::uint64_t>(part & 0x7f) << shift;
		if (!(part & 0x80))
			return ReadBytes(size);
	}
	Fail("a text has no length");
	return {};
}

// Allocates entries in `values`, bounded by the file size. Every value takes at least one byte, except for the null
// runs in a list's unused capacity, which is smaller than its used part.
std::optional<std::size_t> SaveReader::Reserve(std::int64_t count)
{
	// Returns an index rather than a pointer, because nested objects enlarge `values` while their
	// owner is still being read. As `first` counts all earlier entries, the limit applies to the
	// whole file and not to one array.
	const std::size_t first = values.size();
	if (count < 0 || first + static_cast<std::uint64_t>(count) > bytes.size() + 1000)
	{
		Fail(fmt::format("it claims {} elements at once", count));
		return std::nullopt;
	}
	values.resize(first + static_cast<std::size_t>(count));
	return first;
}

// Strings, objects and arrays share one set of ids.
void SaveReader::RegisterObject(std::int32_t id, Item item)
{
	if (failure.empty() && !objects.try_emplace(id, item).second)
		Fail(fmt::format("it has two objects {}", id));
}

void SaveReader::ReadFile()
{
	if (bytes.empty() || ReadNumber<std::uint8_t>() != Header)
	{
		Fail("it is no save file");
		return;
	}
	const auto rootId = ReadNumber<std::int32_t>();
	ReadNumber<std::int32_t>();
	if (ReadNumber<std::int32_t>() != 1 || ReadNumber<std::int32_t>() != 0)
		Fail("it is no save file");
	while (failure.empty() && !unread.empty() && static_cast<std::uint8_t>(unread.front()) != End)
		ReadRecord(0);
	// Takes the End tag, and fails if the input stopped without one.
	ReadBytes(1);
	// The root is kept as a reference and looked up in ReadRoot, when all objects are registered.
	root = {Item::Kind::Reference, SavePrimitive::None, static_cast<std::uint32_t>(rootId)};
}

SaveReader::Item SaveReader::ReadRecord(int depth)
{
	if (depth > maxNestingDepth)
	{
		Fail("its objects stand too deep inside each other");
		return {};
	}
	auto record = ReadNumber<std::uint8_t>();
	// A library record can stand in front of a member's value. There it is skipped and the value's
	// own tag read, while at the top level it counts as a record by itself.
	while (record == Library && failure.empty())
	{
		ReadNumber<std::int32_t>();
		ReadString();
		if (depth == 0) // a top-level record
			return {};
		record = ReadNumber<std::uint8_t>();
	}
	if (!failure.empty())
		return {};

	switch (record)
	{
	case ClassWithId:
	case SystemClass:
	case Class:
		return ReadClass(record, depth);
	case GeneralArray:
	case PrimitiveArray:
	case ObjectArray:
	case StringArray:
		return ReadArray(record, depth);
	case StringRecord:
	{
		const auto id = ReadNumber<std::int32_t>();
		const Item item{Item::Kind::String, SavePrimitive::None, strings.size()};
		strings.push_back(ReadString());
		RegisterObject(id, item);
		return item;
	}
	case TypedPrimitive:
		return ReadPrimitive(static_cast<SavePrimitive>(ReadNumber<std::uint8_t>()));
	case ReferenceRecord:
		return {Item::Kind::Reference, SavePrimitive::None, ReadNumber<std::uint32_t>()};
	case NullRecord:
		return {};
	case SystemClassWithoutTypes:
	case ClassWithoutTypes:
		Fail("it has a class without types");
		return {};
	default:
		Fail(fmt::format("it has a part of the unknown kind {}", record));
		return {};
	}
}

SaveReader::Item SaveReader::ReadPrimitive(SavePrimitive type)
{
	Item item{Item::Kind::Primitive, type, 0};
	if (const std::size_t size = SizeOf(type))
	{
		// Fills the low bytes only, without sign extension: an Int16 of -2 becomes 0xFFFE.
		// CopyPrimitive copies the same number of bytes back out, which restores the sign.
		if (const std::string_view raw = ReadBytes(size); !raw.empty())
			std::memcpy(&item.data, raw.data(), raw.size());
	}
	else if (type == SavePrimitive::Char)
	{
		const auto first = ReadNumber<std::uint8_t>();
		item.data = first;
		// The first byte of a UTF-8 character tells how many follow. The bytes are packed, not
		// decoded: 0xC3 0xA9 becomes 0xC3A9.
		for (int i = first >= 0xf0 ? 3 : first >= 0xe0 ? 2 : first >= 0xc0 ? 1 : 0; i > 0; --i)
			item.data = item.data << 8 | ReadNumber<std::uint8_t>();
	}
	else if (type == SavePrimitive::String || type == SavePrimitive::Decimal)
	{
		item = {type == SavePrimitive::String ? Item::Kind::String : Item::Kind::Primitive, type, strings.size()};
		strings.push_back(ReadString());
	}
	else
		Fail(fmt::format("it has a value of the unknown type {}", static_cast<int>(type)));
	return item;
}

// Reads the additional info after a type byte. Only primitive types matter; classes are matched by their members.
SavePrimitive SaveReader::ReadTypeInfo(std::uint8_t type)
{
	switch (type)
	{
	case PrimitiveType:
	case PrimitiveArrayType:
		return static_cast<SavePrimitive>(ReadNumber<std::uint8_t>());
	case SystemClassType:
		ReadString();
		break;
	case SaveFormat::ClassType:
		ReadString();
		ReadNumber<std::int32_t>();
		break;
	case StringType:
	case ObjectType:
	case ObjectArrayType:
	case StringArrayType:
		break;
	default:
		Fail(fmt::format("it has a member of the unknown type {}", type));
	}
	return SavePrimitive::None;
}

SaveReader::Item SaveReader::ReadMember(std::uint8_t type, SavePrimitive primitive, int depth)
{
	// Primitive members are stored bare, without a record tag. Everything else is a record one
	// level deeper.
	return type == PrimitiveType ? ReadPrimitive(primitive) : ReadRecord(depth + 1);
}

SaveReader::Item SaveReader::ReadClass(std::uint8_t record, int depth)
{
	const auto id = ReadNumber<std::int32_t>();
	const Layout *layout;
	if (record == ClassWithId)
	{
		// The second id names an earlier object whose class layout this one shares.
		const auto found = layoutsById.find(ReadNumber<std::int32_t>());
		if (found == layoutsById.end())
		{
			Fail("an object's class is missing");
			return {};
		}
		layout = found->second;
	}
	else
	{
		// Lives in a deque, so that pointers to it in `layoutsById` and `nodes` survive later
		// additions.
		Layout &created = layouts.emplace_back();
		layout = &created;
		created.name = ReadString();
		const auto count = ReadNumber<std::int32_t>();
		// A negative count gives no members, and an excessive one stops when the input runs out.
		for (std::int32_t i = 0; i < count && failure.empty(); ++i)
		{
			created.members.push_back(ReadString());
			created.memberIndices.try_emplace(created.members.back(), created.members.size() - 1);
		}
		// All type tags come first and all additional infos after them, hence two loops.
		for (std::size_t i = 0; i < created.members.size() && failure.empty(); ++i)
			created.types.emplace_back(ReadNumber<std::uint8_t>(), SavePrimitive::None);
		for (auto &[type, primitive] : created.types)
			if (failure.empty())
				primitive = ReadTypeInfo(type);
		if (record == Class)
			ReadNumber<std::int32_t>(); // library id
	}
	// Done before the members are read, so that objects nested in this one can already refer to
	// its layout.
	layoutsById.try_emplace(id, layout);

	// Claims one contiguous run for the members up front; the members of nested objects go behind
	// it.
	const auto first = Reserve(static_cast<std::int64_t>(layout->members.size()));
	if (!first || !failure.empty())
		return {};
	const Item item{Item::Kind::Object, SavePrimitive::None, nodes.size()};
	nodes.push_back({layout, *first, layout->members.size()});
	RegisterObject(id, item);
	for (std::size_t i = 0; i < layout->types.size() && failure.empty(); ++i)
	{
		// Reading a nested object can reallocate `values`, so no reference to the slot is held
		// meanwhile.
		const Item value = ReadMember(layout->types[i].first, layout->types[i].second, depth);
		values[*first + i] = value;
	}
	return item;
}

SaveReader::Item SaveReader::ReadArray(std::uint8_t record, int depth)
{
	const auto id = ReadNumber<std::int32_t>();
	std::uint8_t type = record == PrimitiveArray ? PrimitiveType : ObjectType;
	SavePrimitive primitive = SavePrimitive::None;
	std::int64_t count = 1;
	if (record == GeneralArray)
	{
		const auto kind = ReadNumber<std::uint8_t>();
		const auto rank = ReadNumber<std::int32_t>();
		if (kind > 5 || rank < 1 || rank > 32)
			Fail("it has an array of an unknown kind");
		for (std::int32_t i = 0; i < rank && failure.empty(); ++i)
		{
			const auto length = ReadNumber<std::int32_t>();
			// Lengths of 2 and 3 give 6 elements. The check before each multiplication keeps both
			// factors below 2^31, so the product fits 64 bits. Once -1, the count stays so and
			// Reserve rejects it.
			count = length < 0 || count < 0 || count > INT32_MAX ? -1 : count * length;
		}
		// After a failure the rank may be negative, so nothing is read then.
		if (kind >= 3)
			ReadBytes(failure.empty() ? 4 * static_cast<std::size_t>(rank) : 0); // lower bounds
		type = ReadNumber<std::uint8_t>();
		primitive = ReadTypeInfo(type);
	}
	else
	{
		count = ReadNumber<std::int32_t>();
		if (record == PrimitiveArray)
			primitive = static_cast<SavePrimitive>(ReadNumber<std::uint8_t>());
	}

	const auto first = failure.empty() ? Reserve(count) : std::nullopt;
	if (!first)
		return {};
	const Item item{Item::Kind::Object, SavePrimitive::None, nodes.size()};
	// The missing layout marks the node as an array.
	nodes.push_back({nullptr, *first, static_cast<std::size_t>(count)});
	RegisterObject(id, item);
	for (std::int64_t i = 0; i < count && failure.empty(); ++i)
	{
		// Nulls are run-length encoded.
		if (type != PrimitiveType && !unread.empty() && (unread.front() == NullRun8 || unread.front() == NullRun32))
		{
			const std::int64_t nulls = ReadNumber<std::uint8_t>() == NullRun8 ? std::int64_t{ReadNumber<std::uint8_t>()}
																			  : ReadNumber<std::int32_t>();
			if (nulls < 1 || nulls > count - i)
				Fail("an array has more elements than places");
			// The skipped places are null already, from Reserve. The loop adds the last step
			// itself: a run of 5 at index 2 sets `i` to 6, and reading goes on at 7.
			i += nulls - 1;
			continue;
		}
		const Item value = ReadMember(type, primitive, depth);
		values[*first + static_cast<std::size_t>(i)] = value;
	}
	return item;
}

// One lookup is enough, because only strings and objects are registered, never references. An
// unknown id gives null.
const SaveReader::Item *SaveReader::Resolve(const Item &item) const
{
	if (item.kind != Item::Kind::Reference)
		return &item;
	const auto found = objects.find(static_cast<std::int32_t>(item.data));
	return found == objects.end() ? nullptr : &found->second;
}

const SaveReader::Node *SaveReader::FindObject(const Item &item) const
{
	const Item *found = Resolve(item);
	return found && found->kind == Item::Kind::Object ? &nodes[found->data] : nullptr;
}

// The node must have a layout, so callers rule out arrays first.
const SaveReader::Item *SaveReader::FindMember(const Node &node, std::string_view name) const
{
	const auto found = node.layout->memberIndices.find(name);
	return found == node.layout->memberIndices.end() ? nullptr : &values[node.first + found->second];
}

// Limits the total decoded size: a malicious file can exhaust memory by referencing the same object many times. The
// allowance covers valid files, in which equal strings are shared.
bool SaveReader::ConsumeReadBudget(std::size_t size)
{
	// The extra 1 makes empty strings and arrays count too.
	readSize += size + 1;
	if (readSize <= 4 * bytes.size() + expansionAllowance)
		return true;
	Fail("it refers to the same objects again and again");
	return false;
}

// The elements of an array, or the used part of a system list's backing array.
std::vector<SaveReader::Item> SaveReader::ElementsOf(const Item &item)
{
	const Node *node = FindObject(item);
	std::int32_t size = INT32_MAX;
	if (node && node->layout)
	{
		// A backing array of 8 places with a `_size` of 5 yields the first 5 elements, and a
		// `_size` above 8 yields all 8. Anything that is neither an array nor such a list yields
		// no elements, without an error.
		const Item *items = FindMember(*node, "_items"), *used = FindMember(*node, "_size");
		node = items && used && Read(*used, size) ? FindObject(*items) : nullptr;
	}
	if (!node || node->layout || size < 0 || !ConsumeReadBudget(node->count))
		return {};
	const auto first = values.begin() + static_cast<std::ptrdiff_t>(node->first);
	return {first, first + static_cast<std::ptrdiff_t>(std::min(node->count, static_cast<std::size_t>(size)))};
}

bool SaveReader::CopyPrimitive(const Item &value, SavePrimitive primitive, void *target, std::size_t size)
{
	const Item *found = Resolve(value);
	// The stored type must match exactly; an Int16 is not widened for an Int32 target.
	if (!found || found->kind != Item::Kind::Primitive || found->primitive != primitive)
		return false;
	// Any nonzero byte becomes 1, as other values are not valid in a C++ bool.
	const std::uint64_t data = primitive == SavePrimitive::Bool ? found->data != 0 : found->data;
	std::memcpy(target, &data, size);
	if (float number; primitive == SavePrimitive::Float)
		if (std::memcpy(&number, target, size); !std::isfinite(number))
			std::memset(target, 0, size); // replace NaN and infinity with 0
	return true;
}

// A null reads as an empty string.
bool SaveReader::ReadString(const Item &value, std::string &text)
{
	const Item *found = Resolve(value);
	if (!found || (found->kind != Item::Kind::String && found->kind != Item::Kind::None))
		return false;
	text = found->kind == Item::Kind::String ? strings[found->data] : std::string_view();
	return ConsumeReadBudget(text.size());
}

// Builds the place for error messages, such as "Beehive.combs", from the class name in the file.
// An empty member gives the class alone.
std::string SaveReader::Members::Name(std::string_view member) const
{
	std::string name(node.layout->name);
	return member.empty() ? name : name + "." + std::string(member);
}

void SaveReader::Members::Int32Array(std::string_view name, std::vector<std::int32_t> &numbers)
{
	const Item *found = reader.FindMember(node, name);
	// Unlike in List and Records, a missing member is an error here.
	if (!found)
	{
		reader.Fail(Name(name) + " is missing");
		return;
	}
	numbers.clear();
	for (const Item &item : reader.ElementsOf(*found))
		if (!reader.Read(item, numbers.emplace_back()))
		{
			reader.Fail(Name(name) + " holds other things");
			return;
		}
}

}
