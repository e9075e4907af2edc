import type { ConversationPhase, ModelPreset } from "../../../contract";
import type { CallModel, ModelMessage, ModelTool } from "../../models/modelCall";
import type { Speech } from "../speech/createSpeech";

interface ToolContext {
  signal: AbortSignal;
  /** sends a request to the window and waits for its result */
  askWindow(send: (callId: string) => void): Promise<unknown>;
}

export interface ConversationTool extends ModelTool {
  /** the tool waits for the user, who first hears what the model has said and can then speak */
  waitsForUser?: boolean;
  /** the model isn't asked again after this tool, unless it hasn't said anything yet */
  isLast?: boolean;
  /** what it answers or throws goes to the model */
  run(input: Record<string, unknown>, context: ToolContext): unknown;
}

/** Hears what happens in a conversation, and passes it on to the page. */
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
  /** the voice of the next answer; nothing for one that is only written */
  voice(wasSpoken: boolean): string | undefined;
  /** true when the user's words were dealt with, and the model isn't to be asked */
  takeWords?(text: string): Promise<boolean> | boolean;
  afterAnswer?(outcome: "answered" | "failed" | "cancelled"): void;
}

export const objectOf = (properties: Record<string, object>, required = Object.keys(properties)) => ({
  type: "object",
  properties,
  required,
});
