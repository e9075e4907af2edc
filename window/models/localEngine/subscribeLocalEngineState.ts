/*
 * Feeds the window's engine store from the host: the engine's state comes from events, the
 * installed models and the catalog from requests. It subscribes first and then reads, and later
 * events cause the installed list to be read again. Each step runs through `attempt`, so one
 * failure doesn't hold up the others. All of them share `hasEnded`, which keeps late answers out
 * of the store after the end.
 */
import { getErrorMessage, LogCategory, logger } from "../../core";
import { useLocalEngineStore } from "./localEngineStore";

const RESTING_PHASES = ["idle", "ready", "failed"];

/** Keeps the window's copy of the local engine's state up to date until the returned function is called. */
export function subscribeLocalEngineState(api = globalThis.window?.localLlmAPI): () => void {
  // Without the API there's nothing to follow, but callers still get a function to call.
  if (!api) return () => {};
  let hasEnded = false;
  const stops: (() => void)[] = [];

  const readInstalled = () =>
    attempt("reading the installed model list", async () => {
      const { installed = [] } = await api.getState();
      if (!hasEnded) useLocalEngineStore.setState({ installed });
    });
  // Keyed by model id; if an id occurs twice, the later candidate wins.
  const readCatalog = async () => {
    const { candidates = [] } = await api.getCatalog();
    const catalog = Object.fromEntries(
      candidates.map(({ entry, totalBytes }) => [entry.id, { ...entry, totalBytes }]),
    );
    if (!hasEnded) useLocalEngineStore.setState({ catalog });
  };
  const followEngine = async () => {
    const stop = api.onEngineState((engine) => {
      if (hasEnded) return;
      // Must be read before the store is updated, or the status would be compared with itself.
      // Repeated events with an unchanged status don't reload the list.
      const before = useLocalEngineStore.getState().engine;
      useLocalEngineStore.setState({ engine });
      if (engine.status !== before?.status) void readInstalled();
    });
    stops.push(stop);
  };
  const followInstalls = async () => {
    // Progress within a download is ignored; the list is read again once the install comes to
    // rest.
    const stop = api.onProgress(({ phase }) => {
      if (!hasEnded && RESTING_PHASES.includes(phase)) void readInstalled();
    });
    stops.push(stop);
  };

  // Neither subscribing step awaits anything, so both stop functions are in `stops` before this
  // function returns.
  void attempt("subscribing to engine state", followEngine);
  void attempt("subscribing to install progress", followInstalls);
  void readInstalled();
  void attempt("reading the model catalog", readCatalog);
  return () => {
    hasEnded = true;
    for (const stop of stops) stop();
  };
}

/** Logs a failure instead of throwing, so that the other steps still run. */
async function attempt(what: string, step: () => Promise<void>): Promise<void> {
  try {
    await step();
  } catch (error) {
    logger.warn(LogCategory.RENDERER, `[local-llm] ${what} failed: {}`, getErrorMessage(error));
  }
}
