import type { LocalEngineState, ModelPreset } from "../../contract";
import { createNeeds } from "../core";

export interface ContextNeeds {
  /** From the settings of extensions: the skills that the model may call, as its prompt lists them. */
  buildAvailableSkillsSection(): string;
  /** There are so many skills that the model searches them. */
  isSkillSearchMode(): boolean;
  /** From the engine: a sample of the window's memory in the log. */
  logHeapUsage(label: string, fields: Record<string, unknown>): void;
  /** From the composer: stops the chat's running turn. */
  abortSessionWorkflow(chatId: string, options: { keepBackgroundTasks: boolean }): Promise<void>;
  /** From the models room: throws when the model is an installed one whose engine doesn't run. */
  assertLocalEngineReady(preset: ModelPreset, engine: LocalEngineState | null): void;
  getLocalEngineState(): LocalEngineState | null;
  /** Has the local engine leave its own work for a request of the user. */
  yieldLocalEngine(preset: ModelPreset): void;
}

export const { needs, connect: connectContext } = createNeeds<ContextNeeds>("context");

// Without these a request still goes out as it should.
connectContext({
  buildAvailableSkillsSection: () => "",
  isSkillSearchMode: () => false,
  logHeapUsage: () => {},
  assertLocalEngineReady: () => {},
  getLocalEngineState: () => null,
  yieldLocalEngine: () => {},
});
