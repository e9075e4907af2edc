import type { ChatMessage, ModelPreset } from "../../../contract";

export type ChildRole = "discovery" | "implementation" | "revision";

/** What the orchestrator needs of the window's chats, tabs and models. */
export interface Surroundings {
  /** Opens a child's chat in the background; nothing when that failed. */
  openChat(title: string, model: ModelPreset): Promise<string | undefined>;
  /** Loads a chat of an earlier run; one that was deleted stays without messages. */
  reopenChat(chatId: string): Promise<void>;
  /** Settles when the turn has ended; rejects when it couldn't begin. */
  send(chatId: string, text: string, role: ChildRole, workingPath: string): Promise<unknown>;
  isGenerating(chatId: string): boolean;
  /** Its agent waits for the user's permission. */
  isAsking(chatId: string): boolean;
  onTurnEnd(listener: (chatId: string) => void): () => void;
  messagesOf(chatId: string): readonly ChatMessage[];
  modelOf(chatId: string): ModelPreset | null;
  setModel(chatId: string, model: ModelPreset): Promise<void>;
  /** the planning chat's */
  planModel(): Promise<ModelPreset | null>;
  /** as the settings have it now; null for a rung whose model can't be called */
  ladder(): (ModelPreset | null)[];
}
