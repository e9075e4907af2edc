import { createHmac } from "node:crypto";
import { proofText } from "../../contract/proofText";

/**
 * Answers a challenge with the help of the data folder's secret key, which proves that this is the folder's host.
 * Otherwise windows and later starts of Vantre would trust any program that has taken the port of an ended host.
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
