/** A turn that has a token but no run yet. A stop can reach it only through this record. */
export interface PreparingTurn {
  sessionId: string;
  isStopRequested: boolean;
}
export const preparingTurns = new Map<string, PreparingTurn>();

const stops = new Map<string, number>();

export const noteStop = (chatId: string): void => void stops.set(chatId, (stops.get(chatId) ?? 0) + 1);

export function watchForStop(chatId: string): () => boolean {
  const before = stops.get(chatId);
  return () => stops.get(chatId) !== before;
}
