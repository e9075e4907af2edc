import { type MessagePort, parentPort } from "node:worker_threads";
import type { McpServerConfig } from "../../contract";
import { talk } from "../threads/talk";
import { type Reached, reachServer } from "./client/reachServer";
import type { HostSide } from "./reachInThread";

/** The thread that talks to all MCP servers. Each server has its own `MessagePort` to the host. */

export type ThreadSide = ReturnType<typeof serve>;

function serve(port: MessagePort) {
  const life = new AbortController();
  const calls = new Map<number, AbortController>();
  let reached: Reached;
  // Failures are ignored: once the port is closed, nobody is left to receive the event.
  const tell = (told: Promise<unknown>) => void told.catch(() => {});

  const own = {
    async reach(config: McpServerConfig, cwd: string, socket?: string) {
      const found = await reachServer({
        config,
        cwd,
        socket,
        signal: life.signal,
        vault: { read: host.readSignIn, write: host.writeSignIn },
        roots: host.roots,
        maySignIn: host.maySignIn,
        onSigningIn: host.onSigningIn,
        onListChanged: () => tell(host.onListChanged()),
        onClosed: () => reached && tell(host.onClosed(reached.lastWords())),
      });
      if ("error" in found) return found;
      reached = found;
      const { serverInfo, instructions, usesSignIn } = found;
      return { serverInfo, instructions, usesSignIn };
    },
    giveUp: (reason: unknown) => life.abort(reason),
    list: () => reached.list(),
    request(id: number, method: string, params: Record<string, unknown>) {
      const call = new AbortController();
      calls.set(id, call);
      return reached
        .request(method, params, call.signal)
        .then(
          (answer) => ({ answer }),
          (error) => ({ message: String(error?.message ?? error), verdict: reached.judge(error) }),
        )
        .finally(() => calls.delete(id));
    },
    cancel: (id: number, reason: string) => calls.get(id)?.abort(reason),
    tellRootsChanged: () => reached.tellRootsChanged(),
    close: () => reached.close(),
  };
  const host = talk<HostSide>(port, own);
  return own;
}

parentPort?.on("message", serve);
// An error with one server must not end the thread, since the other servers need it too.
for (const kind of ["uncaughtException", "unhandledRejection"] as const) process.on(kind, console.error);
