#include "online/workers.h"

namespace warfleet::online {

Workers::Workers(int count) {
  for (int i = 0; i < count; ++i) _threads.emplace_back([this] { Work(); });
}

Workers::~Workers() {
  {
    const std::lock_guard lock(_mutex);
    _ends = true;
  }
  _news.notify_all();
}

bool Workers::Do(std::function<void()> work) {
  constexpr size_t longestLine = 512;
  {
    const std::lock_guard lock(_mutex);
    if (_line.size() == longestLine) return false;
    _line.push_back(std::move(work));
  }
  _news.notify_one();
  return true;
}

void Workers::Work() {
  std::unique_lock lock(_mutex);
  while (true) {
    _news.wait(lock, [this] { return _ends || !_line.empty(); });
    if (_line.empty()) return;
    const std::function<void()> work = std::move(_line.front());
    _line.pop_front();
    lock.unlock();
    work();
    lock.lock();
  }
}

}  // namespace warfleet::online
