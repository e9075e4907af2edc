/*
 * Merges a patch into the code map settings in memory, stores the patched fields and then counts
 * the finished save.
 */
import {
  type CodeMapSettings,
  normalizeDailyLimitUsd,
  normalizeModelSelection,
  type StoredPreferences,
} from "../../../../contract";
import { savePreferences } from "../../settings/savePreferences";
import type { StoreAccess } from "../state";

export interface CodeMapActions {
  setCodeMapSettings(patch: Partial<CodeMapSettings>): void;
}

export const createCodeMapActions = ({ set }: StoreAccess): CodeMapActions => ({
  setCodeMapSettings: async (patch) => {
    set(({ codeMapSettings }) => ({ codeMapSettings: { ...codeMapSettings, ...patch } }));
    // Fields missing from the patch stay out of the write. A field that is present but undefined
    // still goes through, so the normalizers have to cope with undefined.
    const stored: StoredPreferences = {};
    if ("namingModel" in patch) stored.codeMapNamingModel = normalizeModelSelection(patch.namingModel);
    if ("dailyLimitUsd" in patch) stored.codeMapDailyLimitUsd = normalizeDailyLimitUsd(patch.dailyLimitUsd);
    if ("autoBuild" in patch) stored.codeMapAutoBuild = patch.autoBuild;
    await savePreferences(stored);
    set(({ codeMapSettingsSaved }) => ({ codeMapSettingsSaved: codeMapSettingsSaved + 1 }));
  },
});
