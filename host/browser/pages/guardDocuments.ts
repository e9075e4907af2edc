import { setTimeout as sleep } from "node:timers/promises";
import type { Session } from "../../chromium/protocol";
import { leadsToThisMachine } from "../../network/isThisMachine";
import { unheeded } from "./waiting";

/** The browser tells where an answer came from about when it comes, and nothing for one from its cache. */
const TOLD_MS = 200;

export const isOfThisMachine = async (url: string): Promise<boolean> =>
  /^https?:/.test(url) && leadsToThisMachine(new URL(url));

/**
 * While `staysElsewhere` holds, no server of this machine gives a document to the page or its frames. The owner of a
 * name can answer the browser's look-up otherwise than ours, so what it was connected to counts too. What `isForbidden`
 * names isn't asked for at all.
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
          ? Promise.race([answer, sleep(TOLD_MS, false, { ref: false })])
          : isOfThisMachine(url))));
    listeners.delete(networkId);
    if (isRefused)
      return unheeded(session.send("Fetch.failRequest", { requestId, errorReason: "AccessDenied" }));
    const interceptResponse = !answer && staysElsewhere();
    if (interceptResponse)
      answers.set(networkId, new Promise((resolve) => listeners.set(networkId, resolve)));
    unheeded(session.send("Fetch.continueRequest", { requestId, interceptResponse }));
  });
}
