/*
 * Drops a stream's entry from the job index once the registry removes it.
 */
import { chatStore, streamRegistry } from "../../chat";

export function forgetEndedStreams(): void {
  streamRegistry.onEvent(({ type, entry }) => {
    if (type === "removed") chatStore.getState()._streamJobIndex.delete(entry.requestId);
  });
}
