import { setTimeout as sleep } from "node:timers/promises";
import type { Session } from "../../chromium/protocol";
import { leadsToThisMachine } from "../../network/leadsToThisMachine";
import { ignoreFailure } from "./ignoreFailure";

/** How long the browser may take to say which machine an answer came from. For a cached answer it never says so. */
const SOURCE_WAIT_MS = 200;

export const isOfThisMachine = async (url: string): Promise<boolean> =>
  /^https?:/.test(url) && leadsToThisMachine(new URL(url));

/**
 * Keeps documents away from a page and its frames: those of this machine's servers while `staysElsewhere` holds, and
 * always those that `isForbidden` names. Looking up a server's name isn't enough: its owner can answer our question with
 * one address and the browser's with another. So each request is paused twice, before it's sent and when its answer
 * comes, since the browser then says from which machine.
 */
export function guardDocuments(
  session: Session,
  staysElsewhere: () => boolean,
  isForbidden: (url: string, frameId: string) => Promise<boolean> = async () => false,
): void {
  /** by request: hears whether this machine answered */
  const listeners = new Map<string, (isOfThisMachine: boolean) => void>();
  const answers = new Map<string, Promise<boolean>>();
  session.on("Network.responseReceivedExtraInfo", ({ requestId, resourceIPAddressSpace }) =>
    listeners.get(requestId)?.(resourceIPAddressSpace === "Loopback"),
  );
  session.on("Fetch.requestPaused", async ({ requestId, networkId = "", frameId, request: { url } }) => {
    const answer = answers.get(networkId);
    answers.delete(networkId);
    const isRefused =
      (!answer && (await isForbidden(url, frameId).catch(() => true))) ||
      (staysElsewhere() &&
        (await (answer
          ? Promise.race([answer, sleep(SOURCE_WAIT_MS, false, { ref: false })])
          : isOfThisMachine(url))));
    listeners.delete(networkId);
    if (isRefused)
      return ignoreFailure(session.send("Fetch.failRequest", { requestId, errorReason: "AccessDenied" }));
    const interceptResponse = !answer && staysElsewhere();
    if (interceptResponse)
      answers.set(networkId, new Promise((resolve) => listeners.set(networkId, resolve)));
    ignoreFailure(session.send("Fetch.continueRequest", { requestId, interceptResponse }));
  });
}
