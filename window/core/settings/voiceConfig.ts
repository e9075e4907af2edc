/*
 * Reads the settings of global dictation and saves changes to the voice configuration. Both
 * directions pass the stored value through `normalizeVoiceConfig`, so missing parts are filled in
 * the same way. Saving runs in a queue, because it reads the whole record before writing it back.
 */
import { type GlobalDictationConfig, isRecord, normalizeVoiceConfig } from "../../../contract";
import { isMac } from "../../keyboard";
import { LogCategory, logger } from "../../logger";
import { getStoreApi, isDevInstance } from "./host";
import { inOrder } from "./inOrder";

export interface GlobalDictationSettings {
  globalDictationEnabled: boolean;
  globalDictationShortcut: string;
}

/**
 * In a development instance, `enabled: true` alone leaves dictation off; `devInstanceUserEnabled`
 * must be true. The shortcut is the same for both kinds.
 */
export function readGlobalDictationSettings(value: unknown, dev = isDevInstance()): GlobalDictationSettings {
  const { enabled, devInstanceUserEnabled, shortcut } = normalizeVoiceConfig(value, isMac()).globalDictation;
  return {
    globalDictationEnabled: dev ? devInstanceUserEnabled === true : enabled,
    globalDictationShortcut: shortcut,
  };
}

/** Turns dictation on or off for this kind of instance. Development and normal instances have separate switches. */
export const dictationSwitchPatch = (on: boolean, dev = isDevInstance()): Partial<GlobalDictationConfig> =>
  dev ? { devInstanceUserEnabled: on } : { enabled: on };

/** Merges the change into the stored configuration. */
export async function saveVoiceConfig(patch: {
  globalDictation?: Partial<GlobalDictationConfig>;
}): Promise<boolean> {
  const store = getStoreApi();
  if (!store) return false;
  try {
    await inOrder("voiceConfig", async () => {
      const value = await store.get("voiceConfig");
      const stored = isRecord(value) ? value : {};
      const { globalDictation } = normalizeVoiceConfig(stored, isMac());
      // `globalDictation` must come last, or the partial one in `patch` would replace the stored
      // one. A patch with just `enabled` thus keeps the shortcut.
      await store.set("voiceConfig", {
        ...stored,
        ...patch,
        globalDictation: { ...globalDictation, ...patch.globalDictation },
      });
    });
    return true;
  } catch (error) {
    logger.warn(LogCategory.STORE_SYNC, "Failed to save voiceConfig: {}", String(error));
    return false;
  }
}
