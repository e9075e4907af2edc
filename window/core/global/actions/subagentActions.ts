/*
 * Checks and saves the settings for sub-agents. The plain values go through one helper that
 * compares, sets the state and starts the save; the numbers are brought into a valid form first,
 * so the comparison uses the final value. The preset takes its own way, because it is an object
 * and is stored in a converted form.
 */
import {
  clampSubagentConcurrency,
  DEFAULT_SUBAGENT_MAX_TURNS,
  type ModelPreset,
  type Preferences,
  type SubagentModelMode,
} from "../../../../contract";
import { LogCategory, logger } from "../../../logger";
import { getStoreApi } from "../../settings/host";
import { savePreference } from "../../settings/savePreferences";
import { toStoredModelChoice } from "../../settings/storedModelChoice";
import { isSameValue } from "../isSameValue";
import type { StoreAccess } from "../state";

/** The model and limits of sub-agents. Each setting is only written when it changes. */
export interface SubagentActions {
  setSubagentModelMode(mode: SubagentModelMode): void;
  setSubagentModelPreset(preset: ModelPreset | null): void;
  setSubagentMaxTurnsEnabled(on: boolean): void;
  setSubagentMaxTurns(turns: unknown): void;
  setSubagentMaxConcurrent(count: unknown): void;
}

type SubagentPreference =
  "subagentModelMode" | "subagentMaxTurnsEnabled" | "subagentMaxTurns" | "subagentMaxConcurrent";

export function createSubagentActions({ get, set }: StoreAccess): SubagentActions {
  const change = <Name extends SubagentPreference>(name: Name, value: Preferences[Name]): void => {
    // Invalid input that ends up as the present value also stops here and causes no write.
    if (get()[name] === value) return;
    set({ [name]: value });
    void savePreference(name, value);
  };
  return {
    setSubagentModelMode: (mode) => change("subagentModelMode", mode),
    setSubagentMaxTurnsEnabled: (on) => change("subagentMaxTurnsEnabled", on),
    // Numbers in text form aren't converted: 8 stays 8, while 0, -3, 2.5 and "8" all give the
    // default.
    setSubagentMaxTurns: (turns) =>
      change(
        "subagentMaxTurns",
        Number.isInteger(turns) && (turns as number) > 0 ? (turns as number) : DEFAULT_SUBAGENT_MAX_TURNS,
      ),
    setSubagentMaxConcurrent: (count) => change("subagentMaxConcurrent", clampSubagentConcurrency(count)),
    setSubagentModelPreset: (preset) => {
      if (isSameValue(preset, get().subagentModelPreset)) return;
      set({ subagentModelPreset: preset });
      void saveSubagentPreset(preset);
    },
  };
}

async function saveSubagentPreset(preset: ModelPreset | null): Promise<void> {
  const store = getStoreApi();
  if (!store) {
    logger.warn(LogCategory.STORE_SYNC, "storeAPI not available, cannot save subagent model preset");
    return;
  }
  try {
    // The state keeps the preset as given; only the stored copy is converted, and null passes
    // through the same conversion.
    await store.set("selectedSubagentModelPreset", toStoredModelChoice(preset));
  } catch (error) {
    logger.error(LogCategory.STORE_SYNC, "Failed to save subagent model preset: {}", String(error));
  }
}
