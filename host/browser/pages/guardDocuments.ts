import { setTimeout as sleep } from "node:timers/promises";
import type { Session } from "../../chromium/protocol";
import { leadsToThisMachine } from "../../network/leadsToThisMachine";
import { ignoreFailure } from "./ignoreFailure";

/** How long the browser may take to report which machine responded. For cached responses it never does. */
const SOURCE_WAIT_MS = 200;

export const isOfThisMachine = async (url: string): Promise<boolean> =>
  /^https?:/.test(url) && leadsToThisMachine(new URL(url));

/**
 * Keeps a page from loading forbidden documents. While `staysElsewhere` returns true, documents from this machine are
 * forbidden too, such as those of a development server. An address doesn't prove which machine will respond, so the
 * responses are checked too.
 */
export function guardDocuments(
  session: Session,
  staysElsewhere: () => boolean,
  isForbidden: (url: string, frameId: string) => Promise<boolean> = async () => false,
): void {
  /** Maps a request's id to the function that learns whether the response came from this machine. */
  const listeners = new Map<string, (isOfThisMachine: boolean) => void>();
  /** Maps a request's id to a promise, which tells whether the response came from this machine. */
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
