/*
 * Keeps the dictations in a map, their list in one JSON file, and audio in a separate file for
 * each id. Opening reads the list into the map. Later changes go to the map first, then the list
 * is written and `changed` is called. `get` and `all` hand out the map's own objects, so whoever
 * holds an entry sees its updates.
 */
import { appendFile, mkdir, readFile, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { DictationHistoryEntry } from "../../../contract";
import { createSaver } from "../../storage/createSaver";
import { readRecordFile } from "../../storage/readRecordFile";
import type { Fields } from "../../storage/shapes";
import { durationMs, pcmOfBytes } from "../speech/pcm";

const KEPT_ENTRIES = 100;
const STORED: Fields = {
  entries: [
    { id: "string", startedAt: "string", durationMs: "number", status: "string", "transcript?": "string" },
  ],
};
const PRIVATE = { mode: 0o600 };

export type Entry = Omit<DictationHistoryEntry, "audioPath">;

/** The whole id is checked, since it's used as a file name. */
export const isSegmentId = (id: unknown): boolean =>
  typeof id === "string" && /^seg_[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(id);

/**
 * A failed dictation isn't included: its audio stays, so that it can be transcribed again.
 */
const hasNoAudio = ({ status }: Entry) => status === "done" || status === "silent";
export const isFinished = (entry: Entry): boolean => hasNoAudio(entry) || entry.status === "failed";

export type HistoryStore = Awaited<ReturnType<typeof openHistoryStore>>;

/** The list of dictations. The audio of a dictation is kept until there is a text. */
export async function openHistoryStore(
  folder: string,
  changed: () => void,
  reportDamage: (what: string) => void,
) {
  const path = join(folder, "history.json");
  const { entries: stored } = await readRecordFile(path, reportDamage, STORED);
  // Ids from the disk are checked too, because the paths of files to write and delete are built
  // from them.
  const known: Entry[] = Array.isArray(stored) ? stored.filter((entry) => isSegmentId(entry?.id)) : [];
  const entries = new Map(known.map((entry) => [entry.id, entry]));
  const write = createSaver(path, () => JSON.stringify({ entries: [...entries.values()] }), PRIVATE);
  // Calls `changed` even if writing fails, since the map has changed by then. The error still
  // reaches the caller.
  const save = () => write().finally(changed);
  const audioPath = ({ id }: Entry) => join(folder, `${id}.pcm`);
  const removeAudio = (entry: Entry) => rm(audioPath(entry), { force: true });

  async function remove(gone: Entry[]): Promise<void> {
    await Promise.all(gone.map(removeAudio));
    for (const { id } of gone) entries.delete(id);
    await save();
  }

  return {
    get: (id: string) => entries.get(id),
    /** oldest first */
    all: () => [...entries.values()],
    list: (): DictationHistoryEntry[] =>
      [...entries.values()].map((entry) =>
        hasNoAudio(entry) ? { ...entry } : { ...entry, audioPath: audioPath(entry) },
      ),
    async add(entry: Entry): Promise<void> {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      await appendFile(audioPath(entry), "", PRIVATE);
      entries.set(entry.id, entry);
      // With 101 entries, the slice holds just the oldest. If that one is unfinished it stays, so
      // the list can exceed the limit. The call is needed even when nothing has to go, because it
      // also saves the new entry.
      await remove([...entries.values()].slice(0, -KEPT_ENTRIES).filter(isFinished));
    },
    /** Changes an entry. Its audio is only deleted after its text was stored. */
    async update(entry: Entry, change: Partial<Entry>): Promise<void> {
      Object.assign(entry, change);
      await save();
      if (hasNoAudio(entry)) await removeAudio(entry);
    },
    remove,
    appendAudio: (entry: Entry, bytes: Buffer) => appendFile(audioPath(entry), bytes, PRIVATE),
    readAudio: async (entry: Entry) => pcmOfBytes(await readFile(audioPath(entry))),
    // Two bytes make a sample, so 72,000 bytes are 36,000 samples, or 1500 ms. If the file can't
    // be examined, the entry's own duration is used.
    audioMs: (entry: Entry): Promise<number> =>
      stat(audioPath(entry)).then(
        ({ size }) => Math.round(durationMs(size / 2)),
        () => entry.durationMs,
      ),
  };
}
