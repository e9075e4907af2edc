import { createHash, randomBytes } from "node:crypto";

/** Nine letters or digits, the only form of a tool call's id that every provider accepts. */
const WIRE_ID = /^[a-zA-Z0-9]{9}$/;
const LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

const spell = (bytes: Buffer): string =>
  Array.from(bytes.subarray(0, 9), (byte) => LETTERS[byte % 62]).join("");

export const newWireId = (): string => spell(randomBytes(9));

/**
 * Turns `id` into one that every provider accepts. The same `id` always gives the same result, so that the provider's
 * cache stays valid.
 */
export const wireId = (id: string): string =>
  WIRE_ID.test(id) ? id : spell(createHash("sha256").update(id).digest());
