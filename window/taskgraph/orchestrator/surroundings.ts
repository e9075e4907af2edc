import type { ChatMessage, ModelPreset } from "../../../contract";
import type { ChildRole } from "../store/childTitle";

/** The orchestrator's interface to the window's chats, tabs and models. */
export interface Surroundings {
  /** Opens a child chat in the background; undefined when that failed. */
  openChat(title: string, model: ModelPreset): Promise<string | undefined>;
  /** Loads a chat of an earlier run. A deleted chat has no messages. */
  reopenChat(chatId: string): Promise<void>;
  /** Resolves when the turn has ended; rejects when it couldn't start. */
  send(chatId: string, text: string, role: ChildRole, workingPath: string): Promise<unknown>;
  isGenerating(chatId: string): boolean;
  /** Whether the chat's agent waits for a permission. */
  isAsking(chatId: string): boolean;
  onTurnEnd(listener: (chatId: string) => void): () => void;
  messagesOf(chatId: string): readonly ChatMessage[];
  modelOf(chatId: string): ModelPreset | null;
  setModel(chatId: string, model: ModelPreset): Promise<void>;
  /** the model of the planning chat */
  planModel(): Promise<ModelPreset | null>;
  /** the models for the attempts, from the current settings; null where a model can't be called */
  ladder(): (ModelPreset | null)[];
}
