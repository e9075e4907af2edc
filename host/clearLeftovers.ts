import { followDeletedChats } from "./agent/tasks/deletedChats";
import type { FileChanges } from "./fileChanges/fileChanges";

/** How long the clearing waits. By then a start is over, and nobody waits for the disk. */
const WAIT_MS = 30_000;

type Services = Parameters<typeof followDeletedChats>[0] & {
  fileChanges: Pick<FileChanges, "clearSettled">;
};

/** Clears what nobody needs any more: at once what a deleted chat leaves, and after a start what earlier runs left. */
export function clearLeftovers({ fileChanges, ...services }: Services): void {
  const clearLeft = followDeletedChats(services);
  // What can't be cleared now is still there at the next start.
  const later = (clear: () => Promise<void>) => setTimeout(() => clear().catch(() => {}), WAIT_MS).unref();
  later(fileChanges.clearSettled);
  services.chats.onOpen((project) => later(() => clearLeft(project)));
}
