#include "network/service/relay_stream.h"

#include <condition_variable>

#include "online/agreed.h"

namespace warfleet::network {

static Mutex s_mutex;
static std::condition_variable s_ended;
static std::vector<std::shared_ptr<RelayStream>> s_done GUARDED_BY(s_mutex);
static std::vector<RelayStream*> s_open GUARDED_BY(s_mutex);

std::shared_ptr<RelayStream> RelayStream::Open(Side side, std::shared_ptr<grpc::Channel> channel, Frame::Open open,
                                               bool waitsForHost) {
  ReleaseEndedStreams();  // earlier ones, which only this thread can release
  const std::shared_ptr<RelayStream> stream(new RelayStream(side));
  stream->_context.set_wait_for_ready(waitsForHost);
  stream->_channel = std::move(channel);
  stream->_stub = online::Relay::NewStub(stream->_channel);
  stream->_self = stream;  // keeps the stream alive until OnDone()
  {
    const MutexLock lock(s_mutex);
    s_open.push_back(stream.get());
  }
  stream->_stub->async()->Carry(&stream->_context, stream.get());
  stream->AddHold();  // allows writes from outside gRPC's callbacks
  stream->StartRead(&stream->_reading);

  Frame hello;
  *hello.mutable_open() = std::move(open);
  stream->Write(std::move(hello));
  stream->StartCall();  // last, because it begins what the lines above have prepared
  return stream;
}

void RelayStream::Write(Frame frame) {
  const MutexLock lock(_mutex);
  if (_isOver || _isClosing) return;
  _bytesWaiting += frame.data().size();
  _waiting.push_back(std::move(frame));
  WriteNext();
  if (_bytesWaiting > online::MaxBytesUnacknowledged) _context.TryCancel();  // the connection is stuck
}

void RelayStream::Close() {
  const MutexLock lock(_mutex);
  const bool wasClosing = std::exchange(_isClosing, true);
  if (wasClosing || _isOver) return;
  if (!_isHostThere) return _context.TryCancel();  // otherwise the guest would take up a place when the host arrives
  WriteNext();
}

bool RelayStream::IsAccepted() {
  const MutexLock lock(_mutex);
  return _isAccepted;
}

bool RelayStream::HasStoppedReading() {
  constexpr std::chrono::seconds endTimeout{1};  // OnDone() normally follows at once
  const MutexLock lock(_mutex);
  return _isOver && !_isDone && std::chrono::steady_clock::now() - _overSince > endTimeout;
}

bool RelayStream::Read(std::vector<Frame>& frames) {
  const MutexLock lock(_mutex);
  frames.clear();
  frames.swap(_arrived);
  return !_isDone;
}

grpc::Status RelayStream::Status() {
  const MutexLock lock(_mutex);
  return _status;
}

void RelayStream::FinishAll() {
  constexpr std::chrono::seconds goodbyeTimeout{2};
  MutexLock lock(s_mutex);
  const auto allEnded = []() REQUIRES(s_mutex) { return s_open.empty(); };
  if (!s_ended.wait_for(lock.ForWaiting(), goodbyeTimeout, allEnded)) {
    for (RelayStream* const stream : s_open) stream->_context.TryCancel();
    s_ended.wait(lock.ForWaiting(), allEnded);
  }
  lock.Unlock();
  ReleaseEndedStreams();
}

void RelayStream::OnReadDone(bool isRead) {
  const MutexLock lock(_mutex);
  if (isRead) {
    _isAccepted = true;
    const bool hasHostCome = !_isHostThere && _reading.has_open();  // with this frame, the relay introduces the host
    if (hasHostCome) {
      _isHostThere = true;
      WriteNext();  // messages have been waiting for the host
    }
    _arrived.push_back(std::move(_reading));
    _reading.Clear();
    StartRead(&_reading);
  } else if (!_isOver) {
    _isOver = true;
    _overSince = std::chrono::steady_clock::now();
    RemoveHold();
  }
}

void RelayStream::OnWriteDone(bool isWritten) {
  const MutexLock lock(_mutex);
  _isWriting = false;
  _bytesWaiting -= _waiting.front().data().size();
  _waiting.pop_front();
  if (isWritten) WriteNext();
}

void RelayStream::WriteNext() {
  if (_isWriting || _isOver) return;
  if (!_waiting.empty()) {
    const bool mustWaitForHost = !_isHostThere && !_waiting.front().has_open();
    if (mustWaitForHost) return;
    _isWriting = true;
    StartWrite(&_waiting.front());
  } else if (_isClosing && !_areWritesDone) {
    _areWritesDone = true;
    StartWritesDone();
  }
}

void RelayStream::OnDone(const grpc::Status& status) {
  {
    const MutexLock lock(_mutex);
    _status = status;
    _isDone = true;
  }
  const MutexLock lock(s_mutex);
  std::erase(s_open, this);
  s_done.push_back(std::move(_self));  // released by ReleaseEndedStreams(), on another thread
  s_ended.notify_all();
}

// Releases ended streams on the caller's thread. A gRPC thread must not release the last reference to a channel: that
// would destroy the queue on which the thread is working.
void RelayStream::ReleaseEndedStreams() {
  std::vector<std::shared_ptr<RelayStream>> done;
  const MutexLock lock(s_mutex);
  done.swap(s_done);
}

}  // namespace warfleet::network
