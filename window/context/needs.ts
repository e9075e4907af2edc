import type { ModelPreset } from "../../contract";
import { createNeeds } from "../core";

export type EditOutcome = "made" | "madeInPart" | "proposed" | "failed";

export interface ContextNeeds {
  /** From `window/edits`: what the user did with an edit that a reply proposed as text. */
  editOutcome(messageId: string, filepath: string): EditOutcome | undefined;
  /** From `window/composer`: stops the chat's running turn. */
  abortSessionWorkflow(chatId: string, options: { keepBackgroundTasks: boolean }): Promise<void>;
  /**
   * From `window/transcript`: answers the agent's question with what the user has chosen there and the next message.
   * `endsTurn`: this message has a turn of its own.
   */
  answerInMessage(chatId: string, endsTurn: boolean): Promise<void>;
  /** From `window/models`: prepares the local engine for a request, and throws if the model's engine isn't running. */
  prepareLocalEngine(preset: ModelPreset): void;
}

export const { needs, connect: connectContext } = createNeeds<ContextNeeds>("context");
