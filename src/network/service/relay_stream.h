// A device's stream to a relay. gRPC's threads only fill and empty its queues.
#pragma once

#include <grpcpp/grpcpp.h>

#include <deque>
#include <memory>
#include <mutex>
#include <vector>

#include "online/online.grpc.pb.h"

namespace warfleet::network {

using online::Frame;

class RelayStream final : public grpc::ClientBidiReactor<Frame, Frame> {
 public:
  enum class Side { Host, Guest };
  static std::shared_ptr<RelayStream> Open(Side side, std::shared_ptr<grpc::Channel> channel, Frame::Open open,
                                           bool waitsForHost = false);

  void Write(Frame frame);
  void Close();
  void Cancel() { _context.TryCancel(); }

  bool IsAccepted();
  // Returns whether nothing more can be read although the stream hasn't ended, as after a frame that can't be parsed.
  bool HasStoppedReading();
  // Replaces `frames` with what has arrived since the last call. Returns false once the stream has ended.
  bool Read(std::vector<Frame>& frames);
  const grpc::Status& Status() const { return _status; }  // valid once Read() has returned false

  // Gives streams that are still closing two seconds to finish, then cancels them.
  static void FinishAll();

 private:
  void OnReadDone(bool isRead) override;
  void OnWriteDone(bool isWritten) override;
  void OnDone(const grpc::Status& status) override;
  void WriteNext();
  static void ForgetDone();

  std::shared_ptr<grpc::Channel> _channel;
  std::unique_ptr<online::Relay::Stub> _stub;
  grpc::ClientContext _context;
  std::shared_ptr<RelayStream> _self;
  Frame _reading;
  std::mutex _mutex;           // guards everything below
  std::deque<Frame> _waiting;  // the first is being written
  size_t _bytesWaiting = 0;
  std::vector<Frame> _arrived;
  bool _isAccepted = false;  // the relay has answered
  bool _hasMet;              // the host is there; before that, a guest's stream sends only its opening frame
  bool _isWriting = false;
  bool _isClosing = false;
  bool _areWritesDone = false;
  bool _isOver = false;
  std::chrono::steady_clock::time_point _overSince;
  bool _isDone = false;
  grpc::Status _status;
};

}  // namespace warfleet::network
