import { appendFile, mkdir, readFile, stat } from "node:fs/promises";
import { dirname } from "node:path";
import { formatMessage, LogLevel, type LogLevelName } from "../../contract";
import { rename } from "./rename";

/** Writes the program's log file. API keys and secret addresses are left out of it. */
export interface Log {
  /** each "{}" in `template` is replaced with the next argument */
  error(category: string, template: string, ...args: unknown[]): void;
  warn(category: string, template: string, ...args: unknown[]): void;
  info(category: string, template: string, ...args: unknown[]): void;
  write(level: LogLevel, category: string, template: string, args: unknown[]): void;
  recent(lines: number): Promise<string>;
  /** the first part of this address's path is a secret; from now on, everything that is logged leaves it out */
  hide(address: string): void;
  withoutSecrets(text: string): string;
  /** resolves when the file holds what was written so far */
  settled(): Promise<void>;
}

const LEVEL_NAMES = Object.keys(LogLevel) as LogLevelName[];
const MAX_FILE_BYTES = 2 * 1024 * 1024;
const MAX_MESSAGE_LENGTH = 20_000;
/**
 * `recent` returns at most this many characters, since its text is sent with error reports, which may have at most 4
 * MB.
 */
const MAX_RECENT_LENGTH = 1_000_000;
/**
 * Texts shorter than this aren't treated as API keys. While the user is still typing a key, the settings already store
 * its first letters, and these can occur in any message.
 */
const MIN_SECRET_LENGTH = 8;

export function openLog(path: string, secrets: () => string[]): Log {
  const hidden: string[] = [];
  let unwritten = "";
  let writing = Promise.resolve();

  async function flush(): Promise<void> {
    const text = unwritten;
    unwritten = "";
    await mkdir(dirname(path), { recursive: true });
    const { size } = await stat(path).catch(() => ({ size: 0 }));
    if (size > MAX_FILE_BYTES) await rename(path, `${path}.old`);
    await appendFile(path, text, { mode: 0o600 });
  }

  function withoutSecrets(text: string): string {
    let clean = text;
    for (const secret of secrets())
      if (secret.length >= MIN_SECRET_LENGTH) clean = clean.replaceAll(secret, "[API key]");
    for (const secret of hidden) clean = clean.replaceAll(secret, "[secret]");
    return clean;
  }

  function write(level: LogLevel, category: string, template: string, args: unknown[]): void {
    const message = withoutSecrets(formatMessage(template, args.map(readable)));
    if (!unwritten) writing = writing.then(flush).catch(() => {});
    unwritten += `[${new Date().toISOString()}] [${category}] [${LEVEL_NAMES[level]}] ${message.slice(0, MAX_MESSAGE_LENGTH)}\n`;
  }

  return {
    error: (category, template, ...args) => write(LogLevel.ERROR, category, template, args),
    warn: (category, template, ...args) => write(LogLevel.WARN, category, template, args),
    info: (category, template, ...args) => write(LogLevel.INFO, category, template, args),
    write,
    recent: async (lines) => {
      await writing;
      const [old, current] = await Promise.all(
        [`${path}.old`, path].map((file) => readFile(file, "utf8").catch(() => "")),
      );
      const text = `${old}${current}`.slice(-MAX_RECENT_LENGTH).trimEnd();
      return text.split("\n").slice(-lines).join("\n");
    },
    hide: (address) => void hidden.push(new URL(address).pathname.split("/")[1]),
    withoutSecrets,
    settled: () => writing,
  };
}

const readable = (value: unknown) => (value instanceof Error ? (value.stack ?? String(value)) : value);
