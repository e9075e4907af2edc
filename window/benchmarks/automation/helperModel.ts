import type { ModelPreset } from "../../../contract";
import { adoptMergePreset, isSameValue, useGlobalStore } from "../../core";

/**
 * The chats under way whose run names a helper model. While there are any, the whole window uses that model. It's
 * never stored: a window that goes down during a run would leave it to the user.
 */
const chats = new Set<string>();
let replaced: { users: ModelPreset | null; runs: ModelPreset } | undefined;

export function takeHelperOfRun(chatId: string, preset: ModelPreset): void {
  const { selectedMergeModelPreset: current } = useGlobalStore.getState();
  chats.add(chatId);
  if (isSameValue(preset, current)) return;
  replaced = { users: replaced ? replaced.users : current, runs: preset };
  adoptMergePreset(preset);
}

/** After the last chat, the user's own helper model is back, unless they chose another meanwhile. */
export function giveHelperBack(chatId: string): void {
  if (!chats.delete(chatId) || chats.size || !replaced) return;
  const { selectedMergeModelPreset: current } = useGlobalStore.getState();
  if (isSameValue(current, replaced.runs)) adoptMergePreset(replaced.users);
  replaced = undefined;
}
