import { LogCategory, logger } from "../../core";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { chatPersistence } from "../persistence/chatPersistence";

const HOLD_LIMIT_MS = 15_000;

/** Work that still belongs to a turn after its end, by the turn's token. */
const holds = new Map<string, Set<Promise<void>>>();

/** Delays the turn's release until the promise has settled, but not longer than `HOLD_LIMIT_MS`. */
export function registerTurnReleaseHold(turnToken: string, promise: Promise<unknown>): void {
  const held = holds.get(turnToken) ?? new Set();
  holds.set(turnToken, held);
  const letGo = () => {
    held.delete(follower);
    if (held.size === 0 && holds.get(turnToken) === held) holds.delete(turnToken);
  };
  const follower: Promise<void> = promise.then(letGo, letGo);
  held.add(follower);
}

async function drainHolds(turnToken: string): Promise<void> {
  if (!holds.has(turnToken)) return;
  let isOver = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<void>((resolve) => {
    timer = setTimeout(() => {
      isOver = true;
      resolve();
    }, HOLD_LIMIT_MS);
  });
  for (let held = holds.get(turnToken); held?.size && !isOver; held = holds.get(turnToken))
    await Promise.race([Promise.all(held), limit]);
  clearTimeout(timer);
}

/** Tells the host that the turn is over, once all of its writes have finished or failed. */
export async function releaseTurnAfterWrites(
  chatId: string,
  turnToken: string,
  onWriteFailure: () => void,
): Promise<void> {
  const { releaseChatTurn } = hostAPI();
  if (!releaseChatTurn) return;
  await drainHolds(turnToken);
  let hasFailed = false;
  try {
    await chatPersistence.flushSessionWrites(chatId);
  } catch (error) {
    hasFailed = true;
    onWriteFailure();
    logger.warn(LogCategory.CHAT, "Desktop turn persistence drain failed: {}", String(error));
  }
  await attemptStep(
    () => (hasFailed ? releaseChatTurn(chatId, turnToken, true) : releaseChatTurn(chatId, turnToken)),
    "Failed to release desktop turn preparation:",
    LogCategory.CHAT,
  );
}
