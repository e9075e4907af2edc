import { followDeletedChats } from "./agent/tasks/deletedChats";
import type { FileChanges } from "./fileChanges/fileChanges";

/** Clearing starts this long after the program or a project has opened, since the disk is busy until then. */
const WAIT_MS = 30_000;

type Services = Parameters<typeof followDeletedChats>[0] & {
  fileChanges: Pick<FileChanges, "clearSettled">;
};

/**
 * The model of a chat can start agents, which have chats of their own. When the user deletes a chat, this also deletes
 * the chats of its agents, and the records of its background tasks.
 *
 * Before an agent changes a file, the file's old text is stored. After each start of the program, this deletes the old
 * texts for changes that the user has accepted or committed.
 */
export function clearLeftovers({ fileChanges, ...services }: Services): void {
  const clearLeft = followDeletedChats(services);
  // If clearing fails, the program tries again after its next start.
  const later = (clear: () => Promise<void>) => setTimeout(() => clear().catch(() => {}), WAIT_MS).unref();
  later(fileChanges.clearSettled);
  services.chats.onOpen((project) => later(() => clearLeft(project)));
}
