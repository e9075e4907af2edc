import { createHmac } from "node:crypto";
import { proofText } from "../../contract/proofText";

/**
 * A window of Vantre sends a text (the challenge) to the host. The host signs it with the secret key from its data
 * folder and sends the signature back. This proves to the window that it's connected to the real host. Another program
 * could have taken the port of a host that has ended.
 */
export type ProveHost = (challenge: string) => string;

/**
 * The host's address is signed too. So a program at another address can't get a signature from this host and pass it on
 * as its own.
 */
export const createProof =
  (key: string, origin: string): ProveHost =>
  (challenge) =>
    createHmac("sha256", key).update(proofText(origin, challenge)).digest("base64url");
