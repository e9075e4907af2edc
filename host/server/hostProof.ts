import { createHmac } from "node:crypto";
import { proofText } from "../../contract/proofText";

/**
 * Answers a challenge with the data folder's secret key, which proves that this is the folder's host. Otherwise,
 * another program could take the port of a host that has ended, and be mistaken for it.
 */
export type ProveHost = (challenge: string) => string;

/** The proof names this host's address, so that a program at another address can't pass the proof on as its own. */
export const createProof =
  (key: string, origin: string): ProveHost =>
  (challenge) =>
    createHmac("sha256", key).update(proofText(origin, challenge)).digest("base64url");
