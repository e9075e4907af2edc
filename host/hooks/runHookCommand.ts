import { randomUUID } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { DEFAULT_HOOK_TIMEOUT_MS, type HookAction, type HookPayload } from "../../contract";
import { startAwakeTimer } from "../../contract/awakeTimer";
import type { Shells } from "../agent/commands/shells";
import { removeTemporary } from "../storage/removeTemporary";
import { shellQuote } from "../system/quote";
import { commandLine } from "./commandLine";

export const LONGEST_HOOK_OUTPUT = 10_000;

export interface CommandPlace {
  shells: Shells;
  cwd: string;
  /** a folder that only the user can read, for the file with the hook's input */
  privateDir: string;
  signal?: AbortSignal;
}

/**
 * Reads the whole stream, but keeps only its beginning: one character more than the limit, so that the caller can tell
 * whether text is missing.
 */
async function beginningOf(stream: Readable): Promise<string> {
  let text = "";
  for await (const piece of stream.setEncoding("utf8"))
    if (text.length <= LONGEST_HOOK_OUTPUT) text = (text + piece).slice(0, LONGEST_HOOK_OUTPUT + 1);
  return text;
}

export async function runHookCommand(
  { command, timeoutMs = DEFAULT_HOOK_TIMEOUT_MS }: Extract<HookAction, { type: "command" }>,
  payload: HookPayload,
  { shells, cwd, privateDir, signal }: CommandPlace,
) {
  const input = join(privateDir, `hook-${randomUUID()}.json`);
  await writeFile(input, JSON.stringify(payload), { mode: 0o600 });
  try {
    signal?.throwIfAborted();
    const { text, env } = commandLine(command, payload);
    // With `eval`, the shell's error messages quote only the user's own text, and not the `exec` before it.
    const running = shells.run({ text: `exec <${shellQuote(input)}; eval ${shellQuote(text)}`, cwd, env });
    let timedOut = false;
    const giveUp = () => {
      timedOut = true;
      running.stop();
    };
    const timer = timeoutMs > 0 ? startAwakeTimer(timeoutMs, giveUp) : undefined;
    signal?.addEventListener("abort", running.stop, { once: true });
    const [stdout, stderr, { code }] = await Promise.all([
      beginningOf(running.stdout),
      beginningOf(running.stderr),
      running.ended,
    ]).finally(() => {
      timer?.stop();
      signal?.removeEventListener("abort", running.stop);
    });
    return { stdout, stderr, exitCode: code ?? undefined, timedOut };
  } finally {
    await removeTemporary(input);
  }
}
