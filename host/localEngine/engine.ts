import { type HostText, hostText, type LocalEngineState } from "../../contract";
import { CONTEXT_SIZE } from "./catalogue";
import type { ModelOnDisk } from "./modelFiles";
import { freePort, serverFlags, startServer } from "./serverProcess";

export interface Engine {
  state(): LocalEngineState;
  /** Stops the running model, if there is one, and starts this one. Returns the status after the start. */
  start(program: string, model: ModelOnDisk): Promise<LocalEngineState["status"]>;
  stop(): Promise<void>;
}

const MOST_RESTARTS = 3;
const RESTARTS_WITHIN_MS = 5 * 60_000;

interface EngineListener {
  onChange(state: LocalEngineState, model?: ModelOnDisk): void;
  /**
   * Called when the model that answers at this port is stopped or has crashed. `why` is the error message for later
   * requests to the port.
   */
  onEnd(port: number, why: string): void;
}

/**
 * Runs a language model on this computer, in a server process. Only one model runs at a time, since each needs much
 * memory.
 */
export function createEngine({ onChange, onEnd }: EngineListener): Engine {
  let served: { port: number; model: string } | undefined;
  let state: LocalEngineState = { status: "stopped", modelId: null };
  let wanted = new AbortController();
  /** Resolves when the process of the last started server has ended. */
  let over = Promise.resolve();

  function tell(next: LocalEngineState, model?: ModelOnDisk): void {
    state = next;
    onChange(state, model);
  }

  function tellEnd(reason: HostText, values: Record<string, string> = {}): void {
    if (served) onEnd(served.port, hostText(reason, { ...values, model: served.model }));
    served = undefined;
  }

  /**
   * Runs a model's server until it's stopped, and restarts it after a crash. Throws if the server can't start or
   * crashes too often.
   */
  async function serve(program: string, model: ModelOnDisk, signal: AbortSignal, onReady: () => void) {
    const names = { modelId: model.modelId, displayName: model.displayName };
    tell({ status: "starting", ...names });
    // The port stays the same after a restart, so that a repeated request finds the server.
    const port = await freePort();
    served = { port, model: model.displayName };
    const flags = await serverFlags(program, model.path, port, signal);
    let restarts: number[] = [];
    while (!signal.aborted) {
      const server = startServer({ program, flags, port }, signal);
      if ((await server.isUp) && !signal.aborted) {
        const baseUrl = `http://127.0.0.1:${port}/v1`;
        tell({ status: "ready", ...names, baseUrl, contextSize: CONTEXT_SIZE }, model);
        onReady();
      }
      const ending = await server.ended;
      if (signal.aborted) return;
      const { logTail } = server;
      const reason = logTail.findLast((line) => /error|fail|out of memory|unable|invalid/i.test(line));
      const how = reason ? `${ending}: ${reason.slice(0, 200)}` : ending;
      if (state.status !== "ready")
        throw Object.assign(new Error(hostText("engineEndedEarly", { how })), { logTail });
      restarts = [...restarts.filter((at) => Date.now() - at < RESTARTS_WITHIN_MS), Date.now()];
      if (restarts.length > MOST_RESTARTS)
        throw Object.assign(new Error(hostText("engineKeepsCrashing", { how })), { logTail });
      tell({ status: "restarting", ...names });
    }
  }

  function stop(next?: ModelOnDisk): Promise<void> {
    if (next) tellEnd("engineTaken", { next: next.displayName });
    else tellEnd("engineStopped");
    wanted.abort();
    const { status, modelId, displayName } = state;
    if (status === "crashed") tell({ status: "stopped", modelId: null });
    else if (status !== "stopped" && status !== "stopping")
      tell({ status: "stopping", modelId, displayName });
    return over;
  }

  return {
    state: () => state,
    stop: () => stop(),
    start(program, model) {
      const before = stop(model);
      wanted = new AbortController();
      const { signal } = wanted;
      const { modelId, displayName } = model;
      return new Promise((resolve) => {
        over = before
          .then(() => (signal.aborted ? undefined : serve(program, model, signal, () => resolve("ready"))))
          .then(
            () => tell({ status: "stopped", modelId: null }),
            ({ message, logTail }) => {
              tellEnd("engineGone", { reason: message });
              tell({ status: "crashed", modelId, displayName, error: message, logTail });
            },
          )
          .then(() => resolve(state.status));
      });
    },
  };
}
