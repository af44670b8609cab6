/*
 * Holds the current game host for a run and falls back to a do-nothing one whenever none is set.
 */
#include "ui/framework/GameHost.h"

#include "foundation/PerRun.h"

namespace {
constexpr PerRun<std::shared_ptr<IGameHost>, IGameHost> g_host{};
}

IGameHost& TheGameHost() {
    if (!*g_host) *g_host = std::make_shared<IGameHost>();
    return **g_host;
}

void SetGameHost(std::shared_ptr<IGameHost> host) { *g_host = std::move(host); }
