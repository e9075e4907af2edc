import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import { hostText } from "../../contract";
import { createSaver } from "../storage/createSaver";
import { ignoreMissing } from "../storage/ignoreMissing";
import { patiently } from "../storage/patiently";
import { asideOf } from "../storage/readRecordFile";
import { rename } from "../storage/rename";
import { replaceFile } from "../storage/replaceFile";

/**
 * Stores the user's API keys and other secrets. They are in a separate, encrypted file, so that users can share their
 * settings without giving their keys away.
 *
 * If this file can't be read, secrets can neither be read nor stored until `beginAnew` is called. If the vault acted as
 * if it were empty, the next write would destroy the stored keys.
 */
export interface Vault {
  providerKey(providerId: string): string | undefined;
  providerKeys(): Record<string, string>;
  /** a blank key removes the stored one */
  setProviderKey(providerId: string, key: string): Promise<void>;
  serviceKey(service: string): string | undefined;
  setServiceKey(service: string, key: string): Promise<void>;
  /** the secrets or sign-in tokens of one MCP server */
  mcpSecrets(owner: string): Record<string, string>;
  setMcpSecrets(owner: string, secrets: Record<string, string>): Promise<void>;
  databaseSecrets(project: string): Record<string, string>;
  setDatabaseSecrets(project: string, secrets: Record<string, string>): Promise<void>;
  /**
   * all keys and other secrets, so that they can be left out of the log and of the notes on the runs of routines (tasks
   * that an agent does at set times)
   */
  secrets(): string[];
  onChange(listener: (changed: ApiKeys) => void): void;
  /** why the vault can't be read, as a text for the user */
  readonly failure?: string;
  /** renames the unreadable files and starts with an empty vault */
  beginAnew(): Promise<void>;
}

interface Keys {
  providerApiKeys: Map<string, string>;
  serviceApiKeys: Map<string, string>;
  mcpSecrets: Map<string, Record<string, string>>;
  databaseSecrets: Map<string, Record<string, string>>;
}

type ApiKeys = "providerApiKeys" | "serviceApiKeys";

export async function openVault(path: string): Promise<Vault> {
  const listeners: ((changed: ApiKeys) => void)[] = [];
  let failure: Error | undefined;
  let { sealKey, keys } = await readVault(path).catch((error: Error) => {
    failure = error;
    return { sealKey: Buffer.alloc(0), keys: emptyKeys() };
  });

  const open = (): Keys => {
    if (failure) throw failure;
    return keys;
  };
  const save = createSaver(path, () => seal(keys, sealKey), PRIVATE);

  async function write(kind: ApiKeys, name: string, text: string): Promise<void> {
    const stored = open()[kind];
    const key = text.trim() && text;
    const changed = (stored.get(name) ?? "") !== key;
    if (key) stored.set(name, key);
    else stored.delete(name);
    await save();
    if (!changed) return;
    setImmediate(() => {
      for (const listener of listeners) listener(kind);
    });
  }

  async function writeSecrets(stored: Keys["mcpSecrets"], owner: string, secrets: Record<string, string>) {
    if (Object.keys(secrets).length) stored.set(owner, secrets);
    else if (!stored.delete(owner)) return;
    await save();
  }

  return {
    providerKey: (providerId) => open().providerApiKeys.get(providerId),
    providerKeys: () => Object.fromEntries(open().providerApiKeys),
    setProviderKey: (providerId, key) => write("providerApiKeys", providerId, key),
    serviceKey: (service) => open().serviceApiKeys.get(service),
    setServiceKey: (service, key) => write("serviceApiKeys", service, key),
    mcpSecrets: (owner) => open().mcpSecrets.get(owner) ?? {},
    setMcpSecrets: (owner, secrets) => writeSecrets(open().mcpSecrets, owner, secrets),
    databaseSecrets: (project) => open().databaseSecrets.get(project) ?? {},
    setDatabaseSecrets: (project, secrets) => writeSecrets(open().databaseSecrets, project, secrets),
    secrets: () => [
      ...keys.providerApiKeys.values(),
      ...keys.serviceApiKeys.values(),
      ...[...keys.mcpSecrets.values(), ...keys.databaseSecrets.values()].flatMap(Object.values),
    ],
    onChange: (listener) => void listeners.push(listener),
    get failure() {
      return failure?.message;
    },
    async beginAnew() {
      if (!failure) return;
      for (const file of [path, `${path}.key`]) await rename(file, asideOf(file)).catch(ignoreMissing);
      ({ sealKey, keys } = await readVault(path));
      failure = undefined;
    },
  };
}

const PRIVATE = { mode: 0o600, flush: true };
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;

const emptyKeys = (): Keys => ({
  providerApiKeys: new Map(),
  serviceApiKeys: new Map(),
  mcpSecrets: new Map(),
  databaseSecrets: new Map(),
});

async function readVault(path: string): Promise<{ sealKey: Buffer; keys: Keys }> {
  const keyPath = `${path}.key`;
  const [sealed, storedKey] = await Promise.allSettled(
    [path, keyPath].map((file) => patiently(() => readFile(file))),
  );
  try {
    if (sealed.status === "fulfilled") {
      if (storedKey.status === "rejected") throw storedKey.reason;
      return { sealKey: storedKey.value, keys: unseal(sealed.value, storedKey.value) };
    }
    if (sealed.reason.code !== "ENOENT") throw sealed.reason;
    if (storedKey.status === "fulfilled" && storedKey.value.length === KEY_BYTES)
      return { sealKey: storedKey.value, keys: emptyKeys() };
    const sealKey = randomBytes(KEY_BYTES);
    await replaceFile(keyPath, sealKey, PRIVATE);
    return { sealKey, keys: emptyKeys() };
  } catch (error) {
    throw new Error(hostText("keysUnreadable", { reason: (error as Error).message, path, keyPath }));
  }
}

function seal(keys: Keys, sealKey: Buffer): Buffer {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv("aes-256-gcm", sealKey, iv);
  const text = JSON.stringify({
    providerApiKeys: Object.fromEntries(keys.providerApiKeys),
    serviceApiKeys: Object.fromEntries(keys.serviceApiKeys),
    mcpSecrets: Object.fromEntries(keys.mcpSecrets),
    databaseSecrets: Object.fromEntries(keys.databaseSecrets),
  });
  const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
  return Buffer.concat([iv, cipher.getAuthTag(), sealed]);
}

function unseal(bytes: Buffer, sealKey: Buffer): Keys {
  const decipher = createDecipheriv("aes-256-gcm", sealKey, bytes.subarray(0, IV_BYTES), {
    authTagLength: TAG_BYTES,
  });
  decipher.setAuthTag(bytes.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
  const text = Buffer.concat([decipher.update(bytes.subarray(IV_BYTES + TAG_BYTES)), decipher.final()]);
  const stored = JSON.parse(text.toString());
  return {
    providerApiKeys: new Map(Object.entries(stored.providerApiKeys)),
    serviceApiKeys: new Map(Object.entries(stored.serviceApiKeys)),
    mcpSecrets: new Map(Object.entries(stored.mcpSecrets ?? {})),
    databaseSecrets: new Map(Object.entries(stored.databaseSecrets ?? {})),
  };
}
