import { once } from "node:events";
import { connect } from "node:net";
import { pause } from "../async/linkedAbort";
import { bareHost } from "./leadsToThisMachine";

const LOOK_MS = 250;

/** Waits until a server that was just started listens at its address. Returns false when the time is up. */
export async function serverStarts(url: URL, withinMs: number, signal: AbortSignal): Promise<boolean> {
  const port = Number(url.port || (url.protocol === "https:" ? 443 : 80));
  for (const end = Date.now() + withinMs; ; await pause(LOOK_MS, signal)) {
    const socket = connect({ host: bareHost(url), port });
    const isThere = await once(socket, "connect").then(
      () => true,
      () => false,
    );
    socket.destroy();
    if (isThere || Date.now() > end) return isThere;
  }
}
