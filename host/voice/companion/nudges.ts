import { randomUUID } from "node:crypto";
import type { CompanionConfig, CompanionNudge, TurnEnd } from "../../../contract";
import type { Caller } from "../../channels";
import type { Windows } from "../../windows/windows";

const LIFE_MS = 600_000;

/**
 * The companion is a voice that the user can talk with. A nudge is a remark that it makes without being asked, when two
 * replies in a row have failed in a chat.
 */
export function createNudges(windows: Windows, config: () => CompanionConfig) {
  /** Maps a chat's id to the replies that have failed there since the last successful one. */
  const failures = new Map<string, Set<string>>();
  /**
   * The newest nudge. It stays here after the user has seen it, since their next conversation with the companion begins
   * with it.
   */
  let held: { nudge: CompanionNudge; isSeen: boolean; timer: NodeJS.Timeout } | undefined;

  function withdraw(): CompanionNudge | undefined {
    if (!held) return undefined;
    const { nudge, timer } = held;
    held = undefined;
    clearTimeout(timer);
    windows.broadcast("companion:proactive-nudge", { kind: "withdraw", nudgeId: nudge.id });
    return nudge;
  }

  return {
    withdraw,
    active: () => (held && !held.isSeen ? held.nudge : null),
    acknowledge(id: string): void {
      if (held?.nudge.id === id) held.isSeen = true;
    },
    observeTurn(page: Caller, { chatId, replyId, hasFailed, suggestionText }: TurnEnd): void {
      if (!hasFailed) return void failures.delete(chatId);
      const failed = failures.get(chatId) ?? new Set();
      if (failed.has(replyId)) return;
      failures.set(chatId, failed.add(replyId));
      const { enabled, muted, enableProactiveNudges } = config();
      if (failed.size !== 2 || !enabled || muted || !enableProactiveNudges) return;
      withdraw();
      const nudge = { id: randomUUID(), triggerKey: "failed-turns", suggestionText, ts: Date.now() };
      held = { nudge, isSeen: false, timer: setTimeout(withdraw, LIFE_MS).unref() };
      windows.broadcast("companion:proactive-nudge", { kind: "raise", nudge });
      windows.send(page, "companion:proactive-nudge", { kind: "speak", nudgeId: nudge.id });
    },
  };
}
