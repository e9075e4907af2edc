import { stat } from "node:fs/promises";
import { hostText } from "../../contract";
import { keepVersion } from "../disk/keepVersion";
import { inEncodingOf } from "../disk/writeFile";
import type { TellUser } from "../windows/tellUser";

/** A shorter text is soon written again. */
const SHORT_CHARACTERS = 200;
/** Looking for parts of a larger text would hold up the host. */
const LARGE_CHARACTERS = 500_000;
const SAMPLES = 20;
/** After such a pause, the user begins to work on the text anew. */
const REST_MS = 60 * 60 * 1000;

/** Whether most of the text is missing in `content`. It may stand in another place there, and in another order. */
function isLost(text: string, content: string): boolean {
  if (text.length <= SHORT_CHARACTERS) return false;
  if (text.length > LARGE_CHARACTERS) return content.length < text.length / 2;
  const samples = Array.from({ length: SAMPLES }, (_, index) => {
    const [part = ""] = text.slice((index / SAMPLES) * text.length).match(/\S.{4,19}/) ?? [];
    return part;
  });
  return samples.filter((part) => content.includes(part)).length < SAMPLES / 2;
}

export type KeepLostText = ReturnType<typeof createLostTexts>;

interface Version {
  text: string;
  savedAt: number;
}

/**
 * In the studio, texts are saved unasked. So the user would lose a text by a slip, such as Ctrl+A and a letter, or if they
 * write a new letter over an old one. In any layout, they would lose a text that another program has just given the file's
 * name, if they prefer to save theirs. The returned function is called before such saves. If most of the text gets lost, it
 * keeps a version from before.
 */
export function createLostTexts(tellUser: TellUser) {
  /** What the texts were when the user began to work on them. */
  const begun = new Map<string, Version & { usedAt: number }>();

  return async function keepLostText(path: string, before: string, content: string): Promise<void> {
    if (!before) return;
    const now = Date.now();
    for (const [known, { usedAt }] of begun) if (now - usedAt > REST_MS) begun.delete(known);
    const last: Version = { text: before, savedAt: (await stat(path)).mtimeMs };
    const first = begun.get(path) ?? last;
    const lost = [...new Set([first, last])].filter(({ text }) => isLost(text, content));
    for (const { text, savedAt } of lost) {
      const bytes = Buffer.from(await inEncodingOf(path, text));
      const kept = await keepVersion(path, bytes, savedAt);
      // Whoever replaces a text bit by bit does so on purpose, and needn't be told.
      if (text === before) tellUser(hostText("versionKept", kept), undefined, kept.path);
    }
    if (lost.length > 0) begun.delete(path);
    else begun.set(path, { ...first, usedAt: now });
  };
}
