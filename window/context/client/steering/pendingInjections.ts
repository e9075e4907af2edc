/*
 * Keeps, per request, the entries that were sent into it, in two maps that share the request's id
 * as key. New entries go into the live map, while called back ones are stashed in a second map
 * that most lookups leave out. When a receipt arrives, both maps are searched, so an entry the
 * model took just before it was called back is still found. Taking entries also removes them, so a
 * second receipt for the same ones finds nothing.
 */
import type { PendingInjection } from "./types";

/**
 * Messages that were sent into running requests and that the model hasn't taken yet. What was called back
 * is kept aside: the model may have taken it a moment before.
 */
function createPendingInjections() {
  const live = new Map<string, PendingInjection[]>();
  const retracted = new Map<string, PendingInjection[]>();

  function takeAll(from: Map<string, PendingInjection[]>, requestId: string): PendingInjection[] {
    const entries = from.get(requestId) ?? [];
    from.delete(requestId);
    return entries;
  }

  function takeById(
    from: Map<string, PendingInjection[]>,
    requestId: string,
    ids: ReadonlySet<string>,
  ): PendingInjection[] {
    // Takes the whole list out and puts back only what wasn't named. An empty rest isn't stored,
    // since `has` answers by the key alone and would report a request with nothing left.
    const entries = takeAll(from, requestId);
    const rest = entries.filter(({ injectionId }) => !ids.has(injectionId));
    if (rest.length > 0) from.set(requestId, rest);
    return entries.filter(({ injectionId }) => ids.has(injectionId));
  }

  const holds = (entries: Map<string, PendingInjection[]>, chatId: string, queueId: string): boolean =>
    [...entries.values()]
      .flat()
      .some(({ sessionId, messageIds }) => sessionId === chatId && messageIds.includes(queueId));
  const hasLiveEntryForMessage = (chatId: string, queueId: string) => holds(live, chatId, queueId);

  return {
    /** answers a function that takes exactly this entry out again */
    add: (entry: PendingInjection): (() => void) => {
      // Builds a new array, so a list that `peek` handed out earlier doesn't grow.
      live.set(entry.requestId, [...(live.get(entry.requestId) ?? []), entry]);
      return () => {
        // Compares the object itself, so another entry with the same injection id stays.
        const rest = live.get(entry.requestId)?.filter((other) => other !== entry);
        if (rest?.length) live.set(entry.requestId, rest);
        else live.delete(entry.requestId);
      };
    },
    peek: (requestId: string): readonly PendingInjection[] => live.get(requestId) ?? [],
    has: (requestId: string): boolean => live.has(requestId),
    take: (requestId: string): PendingInjection[] => takeAll(live, requestId),

    /** Those that a receipt names, in its order; a receipt without ids means all. */
    takeApplied: (requestId: string, appliedIds?: readonly string[]): PendingInjection[] => {
      // Without ids the stash counts only if nothing is live; otherwise it's left untouched.
      if (!appliedIds) return live.has(requestId) ? takeAll(live, requestId) : takeAll(retracted, requestId);
      // Blank ids are dropped. If no others remain, the result is empty: a receipt that names
      // nothing usable mustn't count as one for all.
      const ids = new Set(appliedIds.filter((id) => id.trim()));
      if (ids.size === 0) return [];
      const taken = [...takeById(live, requestId, ids), ...takeById(retracted, requestId, ids)];
      // With ids b, a, b the set leaves b, a, and the entries come back in that order.
      return [...ids].flatMap((id) => taken.filter(({ injectionId }) => injectionId === id));
    },

    hasLiveEntryForMessage,
    hasEntryForMessage: (chatId: string, queueId: string): boolean =>
      hasLiveEntryForMessage(chatId, queueId) || holds(retracted, chatId, queueId),
    // One entry can carry several messages, so naming one of them yields the injection that holds
    // them all.
    injectionIdsForMessages: (requestId: string, queueIds: readonly string[]): string[] => [
      ...new Set(
        (live.get(requestId) ?? [])
          .filter(({ messageIds }) => messageIds.some((id) => queueIds.includes(id)))
          .map(({ injectionId }) => injectionId),
      ),
    ],
    entriesBySession: (chatId: string): { requestId: string; entries: PendingInjection[] }[] =>
      [...live].flatMap(([requestId, all]) => {
        const entries = all.filter(({ sessionId }) => sessionId === chatId);
        return entries.length > 0 ? { requestId, entries } : [];
      }),

    // Only adds to the stash; the caller takes the entries out of the live map.
    stashRetracted: (requestId: string, entries: readonly PendingInjection[]): void => {
      if (entries.length > 0) retracted.set(requestId, [...(retracted.get(requestId) ?? []), ...entries]);
    },
    clearRetractedStash: (requestId: string): void => void retracted.delete(requestId),
    clear: (): void => {
      live.clear();
      retracted.clear();
    },
  };
}

export const pendingInjections = createPendingInjections();
