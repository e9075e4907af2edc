import type { LLMResponseEvent } from "../../../contract";

/** An event of the tool loop. The request's id is added when the event is sent to a window. */
export type LoopEvent = Omit<LLMResponseEvent, "id">;
export type Emit = (event: LoopEvent) => void;
