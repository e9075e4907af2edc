import type { ModelPreset } from "../../../contract";
import { isSameValue, useGlobalStore } from "../../core";

/** The chats whose run names a helper model, which is the window's for as long as any of them is under way. */
const chats = new Set<string>();
let replaced: { users: ModelPreset | null; runs: ModelPreset } | undefined;

export function takeHelperOfRun(chatId: string, preset: ModelPreset): void {
  const { selectedMergeModelPreset: current, setSelectedMergeModelPreset } = useGlobalStore.getState();
  chats.add(chatId);
  if (isSameValue(preset, current)) return;
  replaced = { users: replaced ? replaced.users : current, runs: preset };
  setSelectedMergeModelPreset(preset);
}

/** The user gets the own one back, unless another was chosen meanwhile. */
export function giveHelperBack(chatId: string): void {
  if (!chats.delete(chatId) || chats.size || !replaced) return;
  const { selectedMergeModelPreset: current, setSelectedMergeModelPreset } = useGlobalStore.getState();
  if (isSameValue(current, replaced.runs)) setSelectedMergeModelPreset(replaced.users);
  replaced = undefined;
}
