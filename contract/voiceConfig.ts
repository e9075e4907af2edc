import { isRecord } from "./records";

export interface GlobalDictationConfig {
  enabled: boolean;
  shortcut: string;
  /** a development instance has a switch of its own, so that two instances don't listen at once */
  devInstanceUserEnabled?: boolean;
}

export interface VoiceConfig {
  globalDictation: GlobalDictationConfig;
}

export function normalizeVoiceConfig(value: unknown, isMac: boolean): VoiceConfig {
  const stored = isRecord(value) && isRecord(value.globalDictation) ? value.globalDictation : {};
  const { enabled, shortcut, devInstanceUserEnabled } = stored;
  // The host can't detect the Fn key, so the default replaces it.
  const isHeard = typeof shortcut === "string" && shortcut !== "" && shortcut !== "Fn";
  return {
    globalDictation: {
      enabled: enabled === true,
      shortcut: isHeard ? shortcut : isMac ? "Ctrl+Cmd" : "Ctrl+Win",
      ...(typeof devInstanceUserEnabled === "boolean" ? { devInstanceUserEnabled } : {}),
    },
  };
}
