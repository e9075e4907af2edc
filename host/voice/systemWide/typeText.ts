import { setTimeout as wait } from "node:timers/promises";
import type { DictationNotice } from "../../../contract";
import { findProgram } from "../../system/findProgram";
import { type CommandLine, feedProgram, powershell, readProgram } from "../../system/pipeProgram";
import type { KeyboardHook } from "./keyboardHook";

/** The program in front has this long to paste the text. Then the clipboard gets its old content back. */
const PASTE_MS = 500;
const READ_LIMIT_MS = 3000;
const PICTURE = "image/png";

interface Clipboard {
  read: CommandLine;
  write: CommandLine;
  /** reads and writes a picture in the same clipboard, such as a screenshot */
  picture?: Clipboard;
}

function clipboards(): Clipboard[] {
  if (process.platform === "darwin")
    return [
      { read: ["env", "LC_ALL=en_US.UTF-8", "pbpaste"], write: ["env", "LC_ALL=en_US.UTF-8", "pbcopy"] },
    ];
  if (process.platform === "win32")
    return [
      {
        read: powershell("[Console]::Out.Write((Get-Clipboard -Raw))"),
        write: powershell("Set-Clipboard -Value ([Console]::In.ReadToEnd())"),
      },
    ];
  // On Linux, terminals paste the "primary selection" (the text that was selected last). Other programs paste the
  // clipboard. So the text is written to both.
  return [{ ...xclip("clipboard"), picture: xclip("clipboard", "-target", PICTURE) }, xclip("primary")];
}

const xclip = (...selection: string[]): Clipboard => ({
  read: ["xclip", "-selection", ...selection, "-out"],
  write: ["xclip", "-selection", ...selection, "-in"],
});

const read = ({ read }: Clipboard) =>
  readProgram(read, { signal: AbortSignal.timeout(READ_LIMIT_MS) }).catch(() => undefined);
const holds = async (clipboard: Clipboard, text: string) => (await read(clipboard))?.toString() === text;

/** The present content of a clipboard, and the program that can write it back. */
async function remember(clipboard: Clipboard) {
  const [text, offer] = await Promise.all([
    read(clipboard),
    clipboard.picture && read(xclip("clipboard", "-target", "TARGETS")),
  ]);
  const kinds = offer?.toString().split("\n") ?? [];
  return clipboard.picture && kinds.includes(PICTURE) && !kinds.includes("UTF8_STRING")
    ? { content: await read(clipboard.picture), write: clipboard.picture.write }
    : { content: text, write: clipboard.write };
}

/**
 * Writes a text and waits until the clipboard holds it. If the program in front pasted before that, it would get the
 * old content.
 */
async function put(clipboard: Clipboard, text: string): Promise<boolean> {
  if (!(await feedProgram(clipboard.write, text))) return false;
  for (const waitMs of [10, 50, 250]) {
    if (await holds(clipboard, text)) return true;
    await wait(waitMs);
  }
  return holds(clipboard, text);
}

/**
 * Pastes a text into the program in front, since typing it key by key would be slow. Returns the reason if the paste
 * fails.
 */
export async function typeText(
  transcript: string,
  keys: Pick<KeyboardHook, "whenKeysAreUp" | "paste"> | undefined,
  deadline: AbortSignal,
): Promise<DictationNotice | undefined> {
  // Line breaks are removed, since a terminal would run the text as a command.
  const text = transcript.replace(/[\p{Cc}\u2028\u2029]+/gu, " ");
  const all = clipboards();
  const keysAreUp = () => keys?.whenKeysAreUp(deadline).catch(() => {});
  await keysAreUp();
  if (deadline.aborted) return "late";
  const earlier = await Promise.all(all.map(remember));
  if ((await Promise.all(all.map((clipboard) => put(clipboard, text)))).includes(false)) return "noClipboard";
  try {
    // The user may already be holding the shortcut for the next dictation.
    await keysAreUp();
    if (!keys || deadline.aborted) return "notPasted";
    await keys.paste();
  } catch {
    return process.platform === "linux" && !findProgram(["xdotool"]) ? "noPasteKeys" : "notPasted";
  }
  await wait(PASTE_MS);
  for (const [index, clipboard] of all.entries()) {
    const { content, write } = earlier[index];
    if (content?.length && (await holds(clipboard, text))) await feedProgram(write, content);
  }
}
