import type { ModelPreset } from "../../../contract";
import { getUsableInputWindow, MAX_TOKEN_COUNT, refreshBudgetFromCatalog } from "../../catalogue";
import { useGlobalStore } from "../../core";
import type { TurnCall } from "./turnCall";

/** The turn's model with the budget that the user may have corrected since. */
export function getLiveDispatchPreset({ preset }: TurnCall): ModelPreset {
  const live = refreshBudgetFromCatalog(useGlobalStore.getState().providers, preset);
  const isBelievable = getUsableInputWindow(live) > 0 && (live.max_tokens ?? 0) <= MAX_TOKEN_COUNT;
  return isBelievable ? live : preset;
}
