import { create } from "zustand";
import type { SpeechStatus } from "../../contract";
import { raise } from "../bridge";

/** What the host can do with speech, as it last said. */
export const useSpeechStatus = create<SpeechStatus>()(() => ({
  canListen: false,
  canSpeak: false,
  listen: null,
  speak: null,
  config: {},
}));

export const openVoiceSettings = (): void => raise("open-settings", { tab: "voice" });
