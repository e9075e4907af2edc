import type { ModelPreset } from "../../../contract";
import { adoptMergePreset, isSameValue, useGlobalStore } from "../../core";

/**
 * The chats whose run names a helper model, which is the window's for as long as any of them is under way. It's
 * never stored: a window that goes down in the midst of a run would leave it to the user.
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

/** The user gets the own one back, unless another was chosen meanwhile. */
export function giveHelperBack(chatId: string): void {
  if (!chats.delete(chatId) || chats.size || !replaced) return;
  const { selectedMergeModelPreset: current } = useGlobalStore.getState();
  if (isSameValue(current, replaced.runs)) adoptMergePreset(replaced.users);
  replaced = undefined;
}
