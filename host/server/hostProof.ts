import { createHmac } from "node:crypto";
import { proofText } from "../../contract/proofText";

/**
 * Answers a challenge as only the host of a data folder can. Otherwise windows and later starts would trust any
 * program that takes the port of a host that has ended.
 */
export type ProveHost = (challenge: string) => string;

/** The proof holds for one address only, so a program at another one can't get it here and pass it off as its own. */
export const createProof =
  (key: string, origin: string): ProveHost =>
  (challenge) =>
    createHmac("sha256", key).update(proofText(origin, challenge)).digest("base64url");
