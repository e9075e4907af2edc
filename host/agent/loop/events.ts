import type { LLMResponseEvent } from "../../../contract";

/**
 * The tool loop asks a model and runs the tools that it calls. It reports each step as such an event. The request's id
 * is added when the event is sent to Vantre's window.
 */
export type LoopEvent = Omit<LLMResponseEvent, "id">;
export type Emit = (event: LoopEvent) => void;
