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

export function normalizeVoiceConfig(value: unknown, isWindows: boolean): VoiceConfig {
  const stored = isRecord(value) && isRecord(value.globalDictation) ? value.globalDictation : {};
  const { enabled, shortcut, devInstanceUserEnabled } = stored;
  return {
    globalDictation: {
      enabled: enabled === true,
      shortcut: typeof shortcut === "string" && shortcut ? shortcut : isWindows ? "Ctrl+Win" : "Fn",
      ...(typeof devInstanceUserEnabled === "boolean" ? { devInstanceUserEnabled } : {}),
    },
  };
}
