// A few threads for whatever has to wait, as for the database. So many calls may stand in line; others are refused.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace warfleet::online {

class Workers {
 public:
  explicit Workers(int count);
  ~Workers();  // whatever stands in line is done first
  bool Do(std::function<void()> work);

 private:
  void Work();

  std::mutex _mutex;
  std::condition_variable _news;
  std::deque<std::function<void()>> _line;
  bool _ends = false;
  std::vector<std::jthread> _threads;
};

}  // namespace warfleet::online
