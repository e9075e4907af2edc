import type { ModelPreset } from "../../../contract";
import { adoptMergePreset, isSameValue, useGlobalStore } from "../../core";

/**
 * The running chats whose benchmark uses its own helper model. Meanwhile the whole window uses that model. It's never
 * stored, or it would stay if the window crashed.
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

/** After the last chat, restores the user's helper model, unless they have chosen another one meanwhile. */
export function giveHelperBack(chatId: string): void {
  if (!chats.delete(chatId) || chats.size || !replaced) return;
  const { selectedMergeModelPreset: current } = useGlobalStore.getState();
  if (isSameValue(current, replaced.runs)) adoptMergePreset(replaced.users);
  replaced = undefined;
}
