import { createHmac } from "node:crypto";
import { proofText } from "../../contract/proofText";

/**
 * Proves that this is the host of a data folder, by answering a challenge with the folder's secret key. After a host
 * has ended, another program could take its port. Without this proof, windows would trust that program, and so would
 * later starts of Vantre, which hand over to the host that runs already.
 */
export type ProveHost = (challenge: string) => string;

/**
 * The proof names this host's address. Otherwise a program at another address could ask this host for a proof, and pass
 * it on as its own.
 */
export const createProof =
  (key: string, origin: string): ProveHost =>
  (challenge) =>
    createHmac("sha256", key).update(proofText(origin, challenge)).digest("base64url");
