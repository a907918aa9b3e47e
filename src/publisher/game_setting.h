// Defines which edition of the game this is. The first scene contains this component, which is then kept until the game
// exits. Without the component, the defaults of the desktop edition apply.
#pragma once

#include <string>

#include "core/wrappers.h"

namespace warfleet::publisher {

enum class ChannelType { Android, Ios, WeiXin, TiKTok, ViVo, NoAd };

enum class AnalyticsType { NoAnalytics, GravityEngine };

class GameSetting final : public SingletonMonoBehaviour<GameSetting> {
 public:
  static const GameSetting& Instance();

  ChannelType appChannelType = ChannelType::NoAd;
  AnalyticsType analyticsType = AnalyticsType::NoAnalytics;
  // Base URLs of the publisher's servers ("https://..."). If a URL is empty, nothing is sent to that server.
  std::string serverAddress;
  std::string trackingAddress;

  bool IsAndroid() const { return appChannelType == ChannelType::Android; }
  bool IsNoAd() const { return appChannelType == ChannelType::NoAd; }
  bool isGravityEngine() const { return analyticsType == AnalyticsType::GravityEngine; }

  void AddFields(Fields& fields) override;
  void OnStart() override;
};

}  // namespace warfleet::publisher
