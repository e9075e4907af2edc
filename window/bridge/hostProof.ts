import { proofText } from "../../contract/proofText";

/**
 * Knows this page's host again. When a host has ended, any account of the machine can take its port: it would get
 * the keys and words that the window sends, or put a page of its own in the window's place.
 */

/** A question to whoever answers at the host's address, and the only answer that the host itself gives. */
interface Challenge {
  challenge: string;
  proof: string;
}

/** A program that takes the port may also just say nothing. */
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

/** Whether a host of this page's data folder answers now. */
export async function isHostThere(): Promise<boolean> {
  const { challenge, proof } = await newChallenge();
  const signal = AbortSignal.timeout(ANSWER_MS);
  const answer = await fetch(`/proof?challenge=${challenge}`, { signal }).catch(() => null);
  return (await answer?.text().catch(() => "")) === proof;
}
