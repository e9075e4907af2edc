/*
 * Changes the state, saves the voice settings and tells the host to start or stop listening for
 * the dictation shortcut. Neither the save nor the host's answer is awaited.
 */
import type { CompanionConfig } from "../../../../contract";
import { saveCompanionConfig } from "../../settings/saveCompanionConfig";
import { dictationSwitchPatch, saveVoiceConfig } from "../../settings/voiceConfig";
import type { StoreAccess } from "../state";

/** Dictation in all programs, and the voice companion. */
export interface VoiceActions {
  setGlobalDictationEnabled(on: boolean): void;
  setGlobalDictationShortcut(shortcut: string): void;
  setCompanionConfig(patch: Partial<CompanionConfig>): void;
}

export function createVoiceActions({ get, set }: StoreAccess): VoiceActions {
  // Null switches listening off; without a host API nothing happens.
  const listen = (shortcut: string | null): void => {
    const dictation = globalThis.window?.hostAPI?.globalDictation;
    const answer = shortcut === null ? dictation?.disable() : dictation?.enable(shortcut);
    answer?.catch(() => {});
  };
  return {
    setGlobalDictationEnabled: (on) => {
      set({ globalDictationEnabled: on });
      const shortcut = get().globalDictationShortcut;
      void saveVoiceConfig({ globalDictation: { ...dictationSwitchPatch(on), shortcut } });
      listen(on ? shortcut : null);
    },
    setGlobalDictationShortcut: (shortcut) => {
      set({ globalDictationShortcut: shortcut });
      void saveVoiceConfig({ globalDictation: { shortcut } });
      // While dictation is off the shortcut is only saved, because enable would turn it on.
      if (get().globalDictationEnabled) listen(shortcut);
    },
    setCompanionConfig: (patch) => {
      set(({ companionConfig }) => ({ companionConfig: { ...companionConfig, ...patch } }));
      // The save gets the patch alone, the state the merged config.
      void saveCompanionConfig(patch);
    },
  };
}
