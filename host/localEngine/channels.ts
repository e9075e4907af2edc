/** Downloads models to this computer, and runs one of them with the user's own `llama-server`. */

import { hostText } from "../../contract";
import type { Agent } from "../agent/openAgent";
import type { MessageHandlers, RequestHandlers } from "../channels";
import type { Chats } from "../chats/chats";
import { type LocalServers, localPortOf } from "../models/localServers";
import type { CallModel } from "../models/modelCall";
import type { KnownProjects } from "../storage/knownProjects";
import type { Ending } from "../windows/ending";
import type { Windows } from "../windows/windows";
import { recommendedFor } from "./catalogue";
import { createEngine } from "./engine";
import { createInstalls } from "./installs";
import type { LocalModels } from "./localModels";
import { createWarming } from "./warming";

interface LocalEngineServices {
  localServers: LocalServers;
  dataDir: string;
  /**
   * Opened in `laterFamilies`, which answers the first requests from the same object before this
   * code is loaded.
   */
  localModels: LocalModels;
  windows: Windows;
  agent: Agent;
  chats: Chats;
  known: KnownProjects;
  callModel: CallModel;
  ending: Ending;
}

/**
 * Connects the engine, the installs that start it, and the warming that follows its state.
 * Requests that could take the model away from working chats go through `refuseWhileUsed` first.
 */
export function localEngineChannels({
  dataDir,
  localModels: { files, getProfile, getState },
  windows,
  agent,
  chats,
  known,
  callModel,
  ending,
  localServers,
}: LocalEngineServices) {
  // Chats whose preset uses another endpoint don't count, so they never block a change of the
  // model.
  const working = () => agent.working().filter(({ preset }) => localServers.runsEngine(preset.apiEndpoint));
  const warming = createWarming({
    tools: agent.tools,
    chats,
    known,
    callModel,
    isWorking: () => working().length > 0,
    onChange: (state) => windows.broadcast("local-llm:prewarm-state", state),
  });
  const engine = createEngine({
    onChange: (state, model) => {
      const port = localPortOf(state.baseUrl);
      // Only a ready engine has a `baseUrl`. Its port is cleared of the message that `onEnd` may
      // have stored there. In every other state, `warming` is told below that no model is served.
      if (port) localServers.engines.set(port, undefined);
      windows.broadcast("local-llm:engine-state", state);
      warming.setServed(
        model && state.baseUrl ? { model: model.path, apiEndpoint: state.baseUrl } : undefined,
      );
    },
    onEnd: (port, why) => localServers.engines.set(port, why),
  });

  /** The titles of the chats that are working with the local model. */
  async function workingChats(): Promise<string[]> {
    const projects = new Map(working().map(({ chatId, project }) => [chatId, project]));
    const records = await Promise.all([...projects].map(([id, project]) => chats.record(project, id)));
    // A chat without a record counts as "", so the list isn't empty and the request is still
    // refused. Chats with equal titles are named once.
    return [...new Set(records.map((record) => record?.title ?? ""))];
  }
  async function refuseWhileUsed(isAgreed = false): Promise<void> {
    if (isAgreed) return;
    const titles = await workingChats();
    if (titles.length) throw new Error(hostText("engineInUse", { chats: titles.join(", ") }));
  }

  const installs = createInstalls({
    dataDir,
    files,
    engine,
    onProgress: (progress) => windows.broadcast("local-llm:progress", progress),
  });
  // The install is cancelled first, since it could otherwise still launch a model after the engine
  // was stopped.
  ending.before(async () => {
    await installs.cancel();
    await engine.stop();
  });

  return {
    requests: {
      "local-llm:get-state": () =>
        getState(() => ({ install: installs.progress(), engine: engine.state(), prewarm: warming.state() })),
      "local-llm:get-engine-state": engine.state,
      "local-llm:working-chats": workingChats,
      "local-llm:install": async (_page, modelId, isAgreed) => {
        const id = modelId ?? recommendedFor((await getProfile()).memoryBytes).id;
        // Asked before the download, so that a refusal comes at once. Nobody loses a model if the
        // engine already has this one.
        if (engine.state().modelId !== id) await refuseWhileUsed(isAgreed);
        // The user agreed to interrupt the chats that work now, but not those that begin during the download.
        const agreed = new Set(working().map(({ chatId }) => chatId));
        // This is asked once the download is complete. If "a" was agreed to and "a" and "b" work
        // by then, the model stays installed but isn't started. If no chat works any more, it
        // starts.
        return installs.install(id, true, () => working().every(({ chatId }) => agreed.has(chatId)));
      },
      "local-llm:start": async (_page, modelId, isAgreed) => {
        if (engine.state().modelId !== modelId) await refuseWhileUsed(isAgreed);
        // `false` means that a missing model isn't downloaded. While another model is being
        // installed, this throws and the request fails.
        return installs.install(modelId, false);
      },
      "local-llm:cancel": installs.cancel,
      "local-llm:uninstall": async (_page, modelId, isAgreed) => {
        // Here the check is the other way round: only removing the engine's own model would
        // interrupt chats.
        if (engine.state().modelId === modelId) await refuseWhileUsed(isAgreed);
        await installs.uninstall(modelId);
      },
      "local-llm:stop-engine": async (_page, isAgreed) => {
        await refuseWhileUsed(isAgreed);
        await engine.stop();
      },
      "local-llm:rewarm": warming.warm,
      "local-llm:set-warm-prompt": (_page, prompt) => warming.setPrompt(prompt),
    } satisfies Partial<RequestHandlers>,
    messages: { "local-llm:yield-engine": warming.giveWay } satisfies Partial<MessageHandlers>,
  };
}
