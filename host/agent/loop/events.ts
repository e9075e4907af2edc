import type { LLMResponseEvent } from "../../../contract";

/** An event that the tool loop reports while it runs. Its request's id is added when it's sent to a window. */
export type LoopEvent = Omit<LLMResponseEvent, "id">;
export type Emit = (event: LoopEvent) => void;
