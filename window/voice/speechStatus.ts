import { create } from "zustand";
import type { SpeechStatus } from "../../contract";
import { raise } from "../bridge";

/** Which speech functions are available, as last reported by the host. */
export const useSpeechStatus = create<SpeechStatus>()(() => ({
  canListen: false,
  canSpeak: false,
  listen: null,
  speak: null,
  config: {},
}));

export const openVoiceSettings = (): void => raise("open-settings", { tab: "voice" });
