import type { ChatSessionState } from "./chatState";
import type { ImageCarouselState } from "./types";

export interface StateActions {
  /** without a chat id, of the active chat; a field named without a value becomes absent */
  updateChatState(partial: Partial<ChatSessionState>, sessionId?: string | null): void;
  setViewMode(mode: ChatSessionState["viewMode"], sessionId?: string | null): void;
  beginContextCompacting(sessionId?: string | null): void;
  endContextCompacting(sessionId?: string | null): void;
  resetContextCompacting(sessionId?: string | null): void;
  setImageCarouselState(state: ImageCarouselState | null): void;
  /** called for each chat that began or ended generating */
  subscribeToGeneratingChanges(
    callback: (sessionId: string, wasGenerating: boolean, isGenerating: boolean) => void,
  ): () => void;
}
