import type { ConversationPhase, ModelPreset } from "../../../contract";
import type { CallModel, ModelMessage, ModelTool } from "../../models/modelCall";
import type { Speech } from "../speech/createSpeech";

interface ToolContext {
  signal: AbortSignal;
  /** sends a request to Vantre's window and waits for its result */
  askWindow(send: (callId: string) => void): Promise<unknown>;
}

export interface ConversationTool extends ModelTool {
  /**
   * The tool asks the user a question and waits for the answer. The user can also answer by speaking, so it's their
   * turn to speak meanwhile.
   */
  waitsForUser?: boolean;
  /** After a call of this tool, the model isn't asked to go on, unless it hasn't said anything yet. */
  isLast?: boolean;
  run(input: Record<string, unknown>, context: ToolContext): unknown;
}

/** These functions are called during a conversation, so that the window can show it and play the answers. */
interface Audience {
  phase?(phase: ConversationPhase): void;
  /** what the user has said so far */
  partial(text: string): void;
  /** the user's complete text, spoken or typed, which the model answers next */
  heard(text: string): void;
  heardNothing?(): void;
  delta(delta: string, responseId: string): void;
  audio(audio: string, responseId: string): void;
  done(): void;
  cancelled?(): void;
  error(message: string, code: string): void;
}

export interface ConversationOptions {
  callModel: CallModel;
  speech: Speech;
  preset: ModelPreset;
  tell: Audience;
  history?: ModelMessage[];
  prompt(hasTools: boolean): string;
  tools(): ConversationTool[];
  /** the voice for the next answer; undefined if the answer isn't spoken */
  voice(wasSpoken: boolean): string | undefined;
  /** gets what the user has said; returns true if the program has dealt with it, so that the model needn't answer */
  takeWords?(text: string): Promise<boolean> | boolean;
  afterAnswer?(outcome: "answered" | "failed" | "cancelled"): void;
}

export const objectOf = (properties: Record<string, object>, required = Object.keys(properties)) => ({
  type: "object",
  properties,
  required,
});
