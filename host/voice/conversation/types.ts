import type { ConversationPhase, ModelPreset } from "../../../contract";
import type { CallModel, ModelMessage, ModelTool } from "../../models/modelCall";
import type { Speech } from "../speech/createSpeech";

interface ToolContext {
  signal: AbortSignal;
  /** sends a request to the window and waits for its result */
  askWindow(send: (callId: string) => void): Promise<unknown>;
}

export interface ConversationTool extends ModelTool {
  /** the tool asks the user a question, which they can also answer by voice */
  waitsForUser?: boolean;
  /** the answer ends after this tool, unless the model hasn't said anything yet */
  isLast?: boolean;
  run(input: Record<string, unknown>, context: ToolContext): unknown;
}

interface Audience {
  phase?(phase: ConversationPhase): void;
  partial(text: string): void;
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
  /** returns true if the user's words are dealt with, so that the model isn't asked */
  takeWords?(text: string): Promise<boolean> | boolean;
  afterAnswer?(outcome: "answered" | "failed" | "cancelled"): void;
}

export const objectOf = (properties: Record<string, object>, required = Object.keys(properties)) => ({
  type: "object",
  properties,
  required,
});
