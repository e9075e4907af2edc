import { followDeletedChats } from "./agent/tasks/deletedChats";
import type { FileChanges } from "./fileChanges/fileChanges";

/** Clearing waits this long, since the disk is busy while the program or a project opens. */
const WAIT_MS = 30_000;

type Services = Parameters<typeof followDeletedChats>[0] & {
  fileChanges: Pick<FileChanges, "clearSettled">;
};

/**
 * When a chat is deleted, its agents' chats and its tasks' records are deleted too. After a project opens, this also
 * deletes agents' chats whose own chat is gone, and after a start, copies of files that no review needs any more.
 */
export function clearLeftovers({ fileChanges, ...services }: Services): void {
  const clearLeft = followDeletedChats(services);
  // A failure can be ignored, since the next start tries again.
  const later = (clear: () => Promise<void>) => setTimeout(() => clear().catch(() => {}), WAIT_MS).unref();
  later(fileChanges.clearSettled);
  services.chats.onOpen((project) => later(() => clearLeft(project)));
}
