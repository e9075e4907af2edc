import { randomUUID } from "node:crypto";
import type { CompanionConfig, CompanionNudge } from "../../../contract";
import type { Windows } from "../../windows/windows";

const LIFE_MS = 600_000;

/** The companion speaks up by itself for one reason: two turns of a chat have failed in a row. */
export function createNudges(windows: Windows, config: () => CompanionConfig) {
  const failures = new Map<string, number>();
  /** stays after the user has seen it, for the conversation that follows */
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
    observeTurn(chatId: string, hasFailed: boolean): void {
      if (!hasFailed) return void failures.delete(chatId);
      const count = (failures.get(chatId) ?? 0) + 1;
      failures.set(chatId, count);
      const { enabled, muted, enableProactiveNudges } = config();
      if (count !== 2 || !enabled || muted || !enableProactiveNudges) return;
      withdraw();
      const nudge = {
        id: randomUUID(),
        triggerKey: "failed-turns",
        suggestionText:
          "The last two turns of your chat failed. Shall we check the model's settings, or try another one?",
        ts: Date.now(),
      };
      held = { nudge, isSeen: false, timer: setTimeout(withdraw, LIFE_MS).unref() };
      windows.broadcast("companion:proactive-nudge", { kind: "raise", nudge });
    },
  };
}
