/*
 * Tests when a local model is refused before use, how the window's copy of the engine's state
 * follows the host, and which failed starts are explained to the user. The host is replaced by
 * small fakes whose listeners the tests call themselves. The tests share `useLocalEngineStore`,
 * which is reset after each one.
 */
import { afterEach, expect, test, vi } from "vitest";
import {
  hostText,
  type LocalEngineState,
  type LocalInstallProgress,
  type ModelPreset,
} from "../../../contract";
import { useNotificationQueueStore } from "../../notices";
import { useLocalEngineStore } from "./localEngineStore";
import { assertLocalEngineReady } from "./prepareLocalEngine";
import { startModel } from "./startModel";
import { subscribeLocalEngineState } from "./subscribeLocalEngineState";

// `true` replaces the whole state instead of merging into it.
afterEach(() => useLocalEngineStore.setState(useLocalEngineStore.getInitialState(), true));

/**
 * The errors below are expected to name "qwen3", the folder in this path.
 */
const preset = { provider: "Local", model: "/data/local-models/qwen3/q.gguf" } as ModelPreset;

// An engine that hasn't reported yet (null) or is restarting lets the model pass, while "starting"
// refuses it. An engine that is ready with another model counts as down for this one.
test.each<[LocalEngineState | null, code: string | undefined]>([
  [null, undefined],
  [{ status: "ready", modelId: "qwen3" }, undefined],
  [{ status: "starting", modelId: "qwen3" }, "LOCAL_ENGINE_STARTING"],
  [{ status: "restarting", modelId: "qwen3" }, undefined],
  [{ status: "ready", modelId: "other" }, "LOCAL_ENGINE_DOWN"],
  [{ status: "crashed", modelId: "qwen3" }, "LOCAL_ENGINE_DOWN"],
])("with the engine %j an installed model is refused as %s", (engine, code) => {
  const check = () => assertLocalEngineReady(preset, engine);
  if (code) expect(check).toThrow(expect.objectContaining({ code, managedModelId: "qwen3" }));
  else expect(check).not.toThrow();
  // A model that isn't such a path passes whatever the engine's state is, even after a crash.
  expect(() => assertLocalEngineReady({ ...preset, model: "llama3" }, engine)).not.toThrow();
});

test("the engine's state is followed, and its models read again when something has changed", async () => {
  const listeners: {
    engine?: (state: LocalEngineState) => void;
    progress?: (at: LocalInstallProgress) => void;
  } = {};
  const getState = vi.fn(async () => ({ installed: [{ modelId: "m", displayName: "M", directory: "/m" }] }));
  const api = {
    getState,
    // The catalogue fails here on purpose: the installed models must reach the store all the same.
    getCatalog: async () => Promise.reject(new Error("no catalogue")),
    onEngineState: (listener: typeof listeners.engine) => {
      listeners.engine = listener;
      return () => {};
    },
    onProgress: (listener: typeof listeners.progress) => {
      listeners.progress = listener;
      return () => {};
    },
  } as unknown as NonNullable<Window["localLlmAPI"]>;
  const stop = subscribeLocalEngineState(api);
  // Subscribing, three engine reports and a download step lead to three reads in all, so not every
  // event causes one. The change to "idle" then adds the fourth.
  for (const status of ["starting", "ready", "ready"] as const) listeners.engine?.({ status, modelId: "m" });
  listeners.progress?.({ phase: "downloading", files: [] });
  expect(getState).toHaveBeenCalledTimes(3);
  listeners.progress?.({ phase: "idle", files: [] });
  expect(getState).toHaveBeenCalledTimes(4);
  await vi.waitFor(() => expect(useLocalEngineStore.getState().installed).toHaveLength(1));

  // The fake's unsubscribe functions do nothing, so the late report still reaches the listener,
  // which has to ignore it after `stop`.
  stop();
  listeners.engine?.({ status: "crashed" });
  expect(useLocalEngineStore.getState().engine?.status).toBe("ready");
});

const failed = (error: string): LocalInstallProgress => ({ phase: "failed", modelId: "m", files: [], error });
const busy = hostText("modelInstallBusy");
const missing = hostText("engineMissing", { path: "/bin/llama-server" });

// A failure can arrive as a rejection or as a "failed" progress. In the last row the engine has
// crashed with the same model "m", so no notice is expected; a crash of "other" doesn't suppress
// it.
test.each<
  [what: string, start: () => Promise<LocalInstallProgress>, engine: LocalEngineState, shown: string[]]
>([
  ["is refused", () => Promise.reject(new Error(busy)), { status: "stopped" }, [busy]],
  ["fails", async () => failed(missing), { status: "crashed", modelId: "other" }, [missing]],
  ["crashes", async () => failed("It could not be started."), { status: "crashed", modelId: "m" }, []],
])("a start that %s is explained once", async (_what, start, engine, shown) => {
  vi.stubGlobal("window", { localLlmAPI: { getWorkingChats: async () => [] } });
  useLocalEngineStore.setState({ engine });
  const showTransientError = vi.fn();
  useNotificationQueueStore.setState({ showTransientError });
  await startModel(start);
  // Flattening the calls into one list checks both the text and that it was shown just once.
  expect(showTransientError.mock.calls.flat()).toEqual(shown);
  vi.unstubAllGlobals();
});
