/*
 * Lets the host use an MCP server whose client runs behind a message port, through an object that
 * can be used like a local connection. First a port is opened and the host's functions are offered
 * over it, then the other side is asked to connect. After a failure the port is closed and the
 * failure returned; after a success, requests travel over the port under a number, by which they
 * can be cancelled.
 */
import { hostText, type McpRoot, type McpServerConfig } from "../../contract";
import type { Checked } from "../models/localServers";
import { portsTo } from "../threads/portsTo";
import { talk } from "../threads/talk";
import type { Failure, Reach, Reached } from "./client/reachServer";
import type { ThreadSide } from "./mcpWorker";

/**
 * Another thread talks to the MCP servers. These are the functions of the host that it can call, made anew for each
 * server.
 */
export interface HostSide extends Pick<Reach, "maySignIn" | "onSigningIn" | "onListChanged"> {
  readSignIn: Reach["vault"]["read"];
  writeSignIn: Reach["vault"]["write"];
  roots(): Promise<McpRoot[]>;
  onClosed(lastWords: Failure): void;
}

const openPort = portsTo("mcpWorker");

/**
 * Connects to an MCP server from another thread. If the host's main thread did this, just loading the protocol's
 * library would block other work for too long.
 */
export async function reachInThread(
  reach: Reach & { config: Checked<McpServerConfig> },
): Promise<Reached | Failure> {
  const { signal, vault } = reach;
  signal.throwIfAborted();
  const port = openPort();
  // Stays the answer of `lastWords` if the port closes before the other side has called
  // `onClosed`.
  let lastWords: Failure = { error: hostText("mcpConnectionLost") };
  const distant = talk<ThreadSide>(port, {
    ...reach,
    readSignIn: vault.read,
    writeSignIn: vault.write,
    onClosed(words) {
      lastWords = words;
      reach.onClosed();
    },
  } satisfies HostSide);
  // Nobody awaits these messages, so a rejection is swallowed here; otherwise it would count as
  // unhandled.
  const tell = (told: Promise<unknown>) => void told.catch(() => {});
  signal.addEventListener("abort", () => tell(distant.giveUp(signal.reason)), { once: true });

  const found = await distant
    .reach(reach.config, reach.cwd, reach.socket)
    .catch(({ message }): Failure => ({ error: message }));
  if ("error" in found) {
    port.close();
    return found;
  }
  // Registered only after a success, so that closing the port for a failed start doesn't report a
  // lost connection.
  port.once("close", reach.onClosed);
  // The error thrown to the caller is made on this side, so the verdict that came with the outcome
  // is kept beside it, for `judge` to find by the same error object.
  const verdicts = new WeakMap<Error, ReturnType<Reached["judge"]>>();
  let lastCall = 0;
  return {
    ...found,
    lastWords: () => lastWords,
    judge: (error) => verdicts.get(error as Error),
    list: distant.list,
    async request<Answer>(method: string, params: Record<string, unknown>, callSignal?: AbortSignal) {
      callSignal?.throwIfAborted();
      const id = ++lastCall;
      const cancel = () => tell(distant.cancel(id, String(callSignal?.reason)));
      callSignal?.addEventListener("abort", cancel);
      const outcome = await distant
        .request(id, method, params)
        .finally(() => callSignal?.removeEventListener("abort", cancel));
      if ("answer" in outcome) return outcome.answer as Answer;
      const error = new Error(outcome.message);
      verdicts.set(error, outcome.verdict);
      throw error;
    },
    tellRootsChanged: () => tell(distant.tellRootsChanged()),
    async close() {
      await distant.close().catch(() => {});
      port.close();
    },
  };
}
