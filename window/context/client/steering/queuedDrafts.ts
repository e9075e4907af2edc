import type { QueuedDraft } from "./types";

/** What waits for its turn, by the token of its reservation. The composer keeps it. */
export const queuedDrafts = new Map<string, QueuedDraft>();
