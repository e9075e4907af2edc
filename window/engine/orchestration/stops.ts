/** Turns that have a token and no run yet, by their token. Only here can a stop still reach them. */
export interface PreparingTurn {
  sessionId: string;
  isStopRequested: boolean;
}
export const preparingTurns = new Map<string, PreparingTurn>();

const stops = new Map<string, number>();

export const noteStop = (chatId: string): void => void stops.set(chatId, (stops.get(chatId) ?? 0) + 1);

/** Answers whether the chat was stopped since this call. */
export function watchForStop(chatId: string): () => boolean {
  const before = stops.get(chatId);
  return () => stops.get(chatId) !== before;
}
