import { proofText } from "../../contract/proofText";

/**
 * Checks that the program at the host's address is still the host. When the host has ended, any user of the
 * machine can take its port, receive the API keys and texts that the window sends, or replace its page.
 */

/** A random challenge, and the proof that only the host can calculate from it. */
interface Challenge {
  challenge: string;
  proof: string;
}

/** A program that took the port may never respond. */
const ANSWER_MS = 10_000;

const HMAC = { name: "HMAC", hash: "SHA-256" };
let hostKey: Promise<CryptoKey> | undefined;

const bytesOf = (text: string) => new TextEncoder().encode(text);
const base64url = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replace(/=+$/, "");

export function setHostKey(key: string): void {
  hostKey = crypto.subtle.importKey("raw", bytesOf(key), HMAC, false, ["sign"]);
}

export async function newChallenge(): Promise<Challenge> {
  const challenge = base64url(crypto.getRandomValues(new Uint8Array(24)));
  const key = await hostKey;
  if (!key) throw new Error("This page has no host.");
  const signed = await crypto.subtle.sign(HMAC, key, bytesOf(proofText(location.origin, challenge)));
  return { challenge, proof: base64url(new Uint8Array(signed)) };
}

/** Whether the host, or a new one with the same data folder, is running. */
export async function isHostThere(): Promise<boolean> {
  const { challenge, proof } = await newChallenge();
  const signal = AbortSignal.timeout(ANSWER_MS);
  const answer = await fetch(`/proof?challenge=${challenge}`, { signal }).catch(() => null);
  return (await answer?.text().catch(() => "")) === proof;
}
