import { followDeletedChats } from "./agent/tasks/deletedChats";
import type { FileChanges } from "./fileChanges/fileChanges";

/** Clearing waits this long, since the disk is busy while the program or a project opens. */
const WAIT_MS = 30_000;

type Services = Parameters<typeof followDeletedChats>[0] & {
  fileChanges: Pick<FileChanges, "clearSettled">;
};

/**
 * Deletes what deleted chats leave behind: their agents' chats, their tasks' records, and stored copies of files that
 * no review needs any more.
 */
export function clearLeftovers({ fileChanges, ...services }: Services): void {
  const clearLeft = followDeletedChats(services);
  // The next start tries again after a failure.
  const later = (clear: () => Promise<void>) => setTimeout(() => clear().catch(() => {}), WAIT_MS).unref();
  later(fileChanges.clearSettled);
  services.chats.onOpen((project) => later(() => clearLeft(project)));
}
