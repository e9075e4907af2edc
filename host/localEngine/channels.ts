/**
 * Downloads models and serves one with the user's `llama-server`. A file gets its name only when its checksum
 * is right. The server lists the model by its path, and that is how a window tells an installed model from any
 * other.
 */

import type { Agent } from "../agent/openAgent";
import type { MessageHandlers, RequestHandlers } from "../channels";
import type { Chats } from "../chats/chats";
import type { CallModel } from "../models/modelCall";
import type { Ending } from "../windows/ending";
import type { Windows } from "../windows/windows";
import { recommendedFor } from "./catalogue";
import { createEngine } from "./engine";
import { createInstalls } from "./installs";
import type { Machine } from "./machine";
import { createWarming } from "./warming";

interface LocalEngineServices {
  dataDir: string;
  machine: Machine;
  windows: Windows;
  agent: Agent;
  chats: Chats;
  callModel: CallModel;
  ending: Ending;
}

/** Models on this computer, served by the user's own `llama-server`. Only a download uses the network. */
export function localEngineChannels({
  dataDir,
  machine: { files, getProfile, getState },
  windows,
  agent,
  chats,
  callModel,
  ending,
}: LocalEngineServices) {
  const warming = createWarming({
    tools: agent.tools,
    chats,
    callModel,
    onChange: (state) => windows.broadcast("local-llm:prewarm-state", state),
  });
  const engine = createEngine((state, model) => {
    windows.broadcast("local-llm:engine-state", state);
    warming.setServed(model && state.baseUrl ? { model: model.path, apiEndpoint: state.baseUrl } : undefined);
  });
  const installs = createInstalls({
    dataDir,
    files,
    engine,
    onProgress: (progress) => windows.broadcast("local-llm:progress", progress),
  });
  ending.before(async () => {
    await installs.cancel();
    await engine.stop();
  });

  return {
    requests: {
      "local-llm:get-state": () =>
        getState(() => ({ install: installs.progress(), engine: engine.state(), prewarm: warming.state() })),
      "local-llm:get-engine-state": engine.state,
      "local-llm:install": async (_page, modelId) =>
        installs.install(modelId ?? recommendedFor((await getProfile()).memoryBytes).id),
      "local-llm:cancel": installs.cancel,
      "local-llm:uninstall": (_page, modelId) => installs.uninstall(modelId),
      "local-llm:stop-engine": engine.stop,
      "local-llm:rewarm": warming.warm,
      "local-llm:set-warm-prompt": (_page, prompt) => warming.setPrompt(prompt),
    } satisfies Partial<RequestHandlers>,
    messages: { "local-llm:yield-engine": warming.giveWay } satisfies Partial<MessageHandlers>,
  };
}
