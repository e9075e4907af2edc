import { create } from "zustand";

export const GLOBAL_DICTATION_OWNER_ID = "__vantre_global_dictation__";

export interface DictationState {
  ownerChatSessionId: string | null;
  isListening: boolean;
  /** the microphone or a session is being opened */
  isProcessing: boolean;
  /** text for the owner is still expected */
  isTranscribing: boolean;
  partialTranscript: string;
  voiceFeedback: string | null;
  feedbackChatSessionId: string | null;
}

export const IDLE = {
  ownerChatSessionId: null,
  isListening: false,
  isProcessing: false,
  isTranscribing: false,
  partialTranscript: "",
};
export const NO_FEEDBACK = { voiceFeedback: null, feedbackChatSessionId: null };

/** Only `DictationOrchestrator` changes this store. */
export const useDictationStore = create<DictationState>()(() => ({ ...IDLE, ...NO_FEEDBACK }));
