// A device's stream to a relay. gRPC's threads only fill and empty its queues.
#pragma once

#include <grpcpp/grpcpp.h>

#include <deque>
#include <memory>
#include <vector>

#include "engine/base/mutex.h"
#include "online/online.grpc.pb.h"

namespace warfleet::network {

using online::Frame;

class RelayStream final : public grpc::ClientBidiReactor<Frame, Frame> {
 public:
  enum class Side { Host, Guest };
  static std::shared_ptr<RelayStream> Open(Side side, std::shared_ptr<grpc::Channel> channel, Frame::Open open,
                                           bool waitsForHost = false);

  void Write(Frame frame) EXCLUDES(_mutex);
  void Close() EXCLUDES(_mutex);
  void Cancel() { _context.TryCancel(); }

  bool IsAccepted() EXCLUDES(_mutex);
  // Returns whether nothing more can be read although the stream hasn't ended, as after a frame that can't be parsed.
  bool HasStoppedReading() EXCLUDES(_mutex);
  // Replaces `frames` with what has arrived since the last call. Returns false once the stream has ended.
  bool Read(std::vector<Frame>& frames) EXCLUDES(_mutex);
  grpc::Status Status() EXCLUDES(_mutex);  // valid once Read() has returned false

  // Gives streams that are still closing two seconds to finish, then cancels them.
  static void FinishAll();

 private:
  explicit RelayStream(Side side) : _isHostThere(side == Side::Host) {}
  void OnReadDone(bool isRead) override EXCLUDES(_mutex);
  void OnWriteDone(bool isWritten) override EXCLUDES(_mutex);
  void OnDone(const grpc::Status& status) override EXCLUDES(_mutex);
  void WriteNext() REQUIRES(_mutex);
  static void ReleaseEndedStreams();

  std::shared_ptr<grpc::Channel> _channel;
  std::unique_ptr<online::Relay::Stub> _stub;
  grpc::ClientContext _context;
  std::shared_ptr<RelayStream> _self;
  Frame _reading;
  Mutex _mutex;
  std::deque<Frame> _waiting GUARDED_BY(_mutex);  // the first is being written
  size_t _bytesWaiting GUARDED_BY(_mutex) = 0;
  std::vector<Frame> _arrived GUARDED_BY(_mutex);
  bool _isAccepted GUARDED_BY(_mutex) = false;  // the relay has answered
  bool _isHostThere GUARDED_BY(_mutex);         // while false, a guest's stream sends only its opening frame
  bool _isWriting GUARDED_BY(_mutex) = false;
  bool _isClosing GUARDED_BY(_mutex) = false;
  bool _areWritesDone GUARDED_BY(_mutex) = false;
  bool _isOver GUARDED_BY(_mutex) = false;
  std::chrono::steady_clock::time_point _overSince GUARDED_BY(_mutex);
  bool _isDone GUARDED_BY(_mutex) = false;
  grpc::Status _status GUARDED_BY(_mutex);
};

}  // namespace warfleet::network
