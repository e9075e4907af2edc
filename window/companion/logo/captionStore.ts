/*
 * Keeps one shared caption; hiding it resets the text and the speaking flag together.
 */
import { create } from "zustand";

interface CaptionState {
  active: boolean;
  text: string;
  speaking: boolean;
  cornerRetired: boolean;
  show(text: string): void;
  setSpeaking(speaking: boolean): void;
  hide(): void;
  hydrateCornerRetired(): void;
}

const HIDDEN = { active: false, text: "", speaking: false };

/** The text that the logo in the chat's corner shows. */
export const useCompanionCaptionStore = create<CaptionState>()((set, get) => ({
  ...HIDDEN,
  cornerRetired: false,
  // A new text starts unspoken, so setSpeaking(true) must come after show. Once cornerRetired is
  // set, show does nothing.
  show: (text) => get().cornerRetired || set({ active: true, text, speaking: false }),
  setSpeaking: (speaking) => set({ speaking }),
  hide: () => set(HIDDEN),
  hydrateCornerRetired: () => set({ ...HIDDEN, cornerRetired: true }),
}));
