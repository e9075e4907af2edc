import { createHmac } from "node:crypto";
import { proofText } from "../../contract/proofText";

/**
 * Lets a host prove that it is the one that works on a data folder. When it ends, any account of the machine can
 * take its port, and its windows and later starts would speak to whoever that is.
 */
export type ProveHost = (challenge: string) => string;

/** A proof counts for one port only, so another program can't have it made by the host and hand it on. */
export const createProof =
  (key: string, origin: string): ProveHost =>
  (challenge) =>
    createHmac("sha256", key).update(proofText(origin, challenge)).digest("base64url");
