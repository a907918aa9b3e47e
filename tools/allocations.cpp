// Usage: allocations [MINUTES [PLACES]]. Plays a large match between two devices, and lists the call stacks that still
// allocate memory after the pools have warmed up, libraries included. With sanitizers (preset "check"), where freed
// memory isn't recycled, those whose memory is still in use at the end come first.
#include <execinfo.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <new>
#include <span>

#include "network/two_devices.h"

extern "C" const char __executable_start;

namespace {

// A call stack that allocates memory, and how often it does. Kept in a preallocated table, because entries are written
// during allocations.
struct Asker {
  static constexpr int MostCalls = 48;
  void* calls[MostCalls];
  int count;
  size_t times, bytes, frames, bytesHeld;
  uint64_t lastFrame;
};
constexpr size_t MostAskers = 1 << 16;
Asker* const s_askers = static_cast<Asker*>(std::calloc(MostAskers, sizeof(Asker)));
thread_local bool s_isWatched = false;
uint64_t s_frame = 0;
size_t s_allocations = 0;

Asker* Note(size_t size) {
  s_isWatched = false;
  ++s_allocations;
  void* calls[Asker::MostCalls];
  const int count = backtrace(calls, Asker::MostCalls);
  size_t hash = 14695981039346656037u;
  for (void* const call : std::span(calls, count)) hash = (hash ^ reinterpret_cast<size_t>(call)) * 1099511628211u;
  Asker* asker = &s_askers[hash % MostAskers];
  while (asker->count > 0 && (asker->count != count || std::memcmp(asker->calls, calls, count * sizeof(void*)) != 0)) {
    asker = asker + 1 == s_askers + MostAskers ? s_askers : asker + 1;
  }
  std::memcpy(asker->calls, calls, count * sizeof(void*));
  asker->count = count;
  ++asker->times;
  asker->bytes += size;
  asker->bytesHeld += size;
  asker->frames += std::exchange(asker->lastFrame, s_frame) != s_frame;
  s_isWatched = true;
  return asker;
}

}  // namespace

#if __has_feature(address_sanitizer)
// Precedes each allocated block.
struct Owner {
  Asker* asker;
  size_t size;
};
static_assert(sizeof(Owner) % alignof(std::max_align_t) == 0);

void* operator new(size_t size) {
  Owner* const owner = static_cast<Owner*>(std::malloc(sizeof(Owner) + size));
  if (!owner) throw std::bad_alloc();
  *owner = {s_isWatched ? Note(size) : nullptr, size};
  return owner + 1;
}
void* operator new(size_t size, const std::nothrow_t&) noexcept { return operator new(size); }
void operator delete(void* memory) noexcept {
  if (!memory) return;
  Owner* const owner = static_cast<Owner*>(memory) - 1;
  if (owner->asker) owner->asker->bytesHeld -= owner->size;
  std::free(owner);
}
void operator delete(void* memory, size_t) noexcept { operator delete(memory); }
#else
extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* memory, size_t size);
void* malloc(size_t size) {
  if (s_isWatched) Note(size);
  return __libc_malloc(size);
}
void* calloc(size_t count, size_t size) {
  if (s_isWatched) Note(count * size);
  return __libc_calloc(count, size);
}
void* realloc(void* memory, size_t size) {
  if (s_isWatched) Note(size);
  return __libc_realloc(memory, size);
}
}
#endif

namespace {

// Returns true for files that are part of nearly every call stack, and so explain nothing.
bool IsMachinery(const std::string& file) {
  constexpr const char* machinery[] = {"engine/base/memory", "engine/base/event", "engine/objects/arena",
                                       "engine/objects/scene.", "engine/base/standard"};
  return std::ranges::any_of(machinery, [&](const char* part) { return file.find(part) != std::string::npos; });
}

// Returns the game's own functions at each call address, with file and line, innermost first.
std::map<void*, std::string> NameCalls(const std::vector<const Asker*>& askers) {
  std::map<void*, std::string> names;
  for (const Asker* asker : askers) {
    for (void* const call : std::span(asker->calls, asker->count)) names[call];
  }
  const std::string addresses = std::tmpnam(nullptr);
  std::ofstream file(addresses);
  for (const auto& [call, name] : names)
    file << std::hex << "0x" << static_cast<const char*>(call) - &__executable_start - 1 << "\n";
  file.close();
  char program[4096] = {};
  if (!realpath("/proc/self/exe", program)) return names;
  const std::string command = "llvm-symbolizer-19 --relativenames --obj=" + std::string(program) + " < " + addresses;
  FILE* const symbolizer = popen(command.c_str(), "r");

  // For each address, the symbolizer prints pairs of lines (function, then file and line), and an empty line at the
  // end.
  auto next = names.begin();
  std::string function;
  char line[65536];
  while (symbolizer && next != names.end() && std::fgets(line, sizeof(line), symbolizer)) {
    const std::string text(line, std::strcspn(line, "\n"));
    if (text.empty()) {
      ++next;
      function.clear();
    } else if (function.empty()) {
      function = text.substr(0, text.find('('));
    } else {
      const size_t source = text.find("src/");
      if (source != std::string::npos && !IsMachinery(text))
        next->second += "      " + text.substr(source, text.rfind(':') - source) + "  " + function + "\n";
      function.clear();
    }
  }
  if (symbolizer) pclose(symbolizer);
  std::remove(addresses.c_str());
  return names;
}

// Returns the innermost lines of a call stack.
std::string StackOf(const Asker& asker, std::map<void*, std::string>& names) {
  constexpr int maxLines = 7;
  std::string stack;
  int lines = 0;
  for (void* const call : std::span(asker.calls, asker.count)) {
    const std::string& name = names[call];
    for (size_t at = 0; lines < maxLines && at < name.size(); ++lines) {
      const size_t end = name.find('\n', at) + 1;
      stack += name.substr(at, end - at);
      at = end;
    }
  }
  return stack;
}

// The sum of all allocations whose call stacks have the same lines.
struct Place {
  size_t frames = 0, times = 0, bytes = 0, bytesHeld = 0;
};

void ShowPlaces(size_t maxPlaces) {
  std::vector<const Asker*> askers;
  for (const Asker& asker : std::span(s_askers, MostAskers)) {
    if (asker.count > 0) askers.push_back(&asker);
  }
  std::map<void*, std::string> names = NameCalls(askers);
  std::map<std::string, Place> found;
  for (const Asker* asker : askers) {
    Place& place = found[StackOf(*asker, names)];
    place.frames += asker->frames;
    place.times += asker->times;
    place.bytes += asker->bytes;
    place.bytesHeld += asker->bytesHeld;
  }

  std::vector<std::pair<std::string, Place>> order(found.begin(), found.end());
#if __has_feature(address_sanitizer)
  const auto rank = &Place::bytesHeld;
#else
  const auto rank = &Place::frames;
#endif
  std::ranges::sort(order, std::greater(), [rank](const auto& each) { return each.second.*rank; });
  for (size_t i = 0; i < std::min(maxPlaces, order.size()); ++i) {
    const auto& [stack, place] = order[i];
    std::printf("%zu frames, %zu allocations, %zu bytes, %zu of them still in use\n%s", place.frames, place.times,
                place.bytes, place.bytesHeld, stack.c_str());
  }
}

}  // namespace

int main(int count, char** arguments) {
  using namespace warfleet;
  const int minutes = count > 1 ? std::atoi(arguments[1]) : 60;
  const size_t places = count > 2 ? std::atoi(arguments[2]) : 20;
  constexpr int warmMinutes = 4;
  network::LargeWar war;
  struct Device {
    const char* name;
    Scene& scene;
    size_t frames = 0;
  } devices[] = {{"host", war.hostScene}, {"guest", war.guestScene}};
  for (int second = 0; second < 60 * (minutes + warmMinutes); ++second) {
    const bool isWarm = second >= 60 * warmMinutes;
    for (int frame = 0; frame < 60; ++frame) {
      for (Device& device : devices) {
        const size_t before = s_allocations;
        ++s_frame;
        s_isWatched = isWarm;
        device.scene.Frame(1.0 / 60);
        s_isWatched = false;
        device.frames += s_allocations != before;
      }
      war.way->Advance(1.0 / 60);
    }
    war.Order();
  }
  const double frames = 3600.0 * minutes;
  for (const Device& device : devices) {
    std::printf("%s: %zu of %.0f frames allocate memory\n", device.name, device.frames, frames);
  }
  ShowPlaces(places);
}
