/** Opens the reviews of changed files anew for each test of a file that imports this, in a folder of its own. */

import { mkdtemp, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach } from "vitest";
import type { ChatFolder } from "../../host/chats/chatFolder";
import { SideRecords } from "../../host/chats/sideRecords/sideRecords";
import { fileChangesChannels } from "../../host/fileChanges/channels";
import { createFileChanges, type FileChanges } from "../../host/fileChanges/fileChanges";
import type { Project } from "../../host/storage/knownProjects";
import { createSeals } from "../../host/storage/seals";
import { Windows } from "../../host/windows/windows";
import { threadsInPlace } from "./threadsInPlace";
import { unmovedProjects } from "./unmovedProjects";

export const CALLER = { windowId: "1", pageId: "p" };
export const chatId = "chat-a";
export let folder: string;
export let changes: FileChanges;
export let fcs: ReturnType<typeof fileChangesChannels>["requests"];
export let events: string[];

/** Opens the reviews, or opens them again as after a restart. */
export function start(tell: (text: string) => void = console.error): void {
  const windows = new Windows();
  const seen: string[] = [];
  events = seen;
  windows.broadcast = (channel, ...[event]) => {
    const { reason } = event as { reason?: string };
    seen.push(reason ? `${channel} ${reason}` : channel);
  };
  changes = createFileChanges({
    dataDir: join(folder, "data"),
    windows,
    threads: threadsInPlace,
    // An empty text removes a notice.
    reportDamage: (text) => text && tell(text),
    searched: { projects: () => [folder], studioRoot: at("studio") },
  });
  const chats = {
    folder: () => ({ path: join(folder, "chat") }) as ChatFolder,
    sideRecords: new SideRecords(),
    seal: ({ id }: Project) => createSeals()(id),
  };
  fcs = fileChangesChannels({ fileChanges: changes, chats, known: unmovedProjects, windows }).requests;
}

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantre-changes-"));
  start();
});
// A watched review may be writing its list for a moment longer.
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

export const at = (name: string) => join(folder, name);
export const list = async () => (await fcs["fcs:list"](CALLER, { chatId })).entries;

/** Writes a file as the agent's tools do. Null deletes the file. */
export async function chatWrites(
  name: string,
  content: string | Buffer | null,
  chat = chatId,
  callId?: string,
): Promise<void> {
  await changes.writeForChat({ chatId: chat, filePath: at(name), content, callId }, () =>
    content === null ? rm(at(name)) : writeFile(at(name), content),
  );
}

export async function startAWeekLater(): Promise<string> {
  const copies = join(folder, "data/file-changes", chatId);
  const before = new Date(Date.now() - 8 * 24 * 60 * 60 * 1000);
  await utimes(join(copies, "snapshots.json"), before, before);
  start();
  await changes.clearSettled();
  return copies;
}
