import type { ModelPreset } from "../../contract";
import { createNeeds } from "../core";

export type EditOutcome = "made" | "madeInPart" | "proposed" | "failed";

export interface ContextNeeds {
  /** From the edits: what became of an edit that a reply proposed as text. */
  editOutcome(messageId: string, filepath: string): EditOutcome | undefined;
  /** From the engine: a sample of the window's memory in the log. */
  logHeapUsage(label: string, fields: Record<string, unknown>): void;
  /** From the composer: stops the chat's running turn. */
  abortSessionWorkflow(chatId: string, options: { keepBackgroundTasks: boolean }): Promise<void>;
  /** From the models room: throws when an installed model's engine doesn't run, and else clears the way for it. */
  prepareLocalEngine(preset: ModelPreset): void;
}

export const { needs, connect: connectContext } = createNeeds<ContextNeeds>("context");
