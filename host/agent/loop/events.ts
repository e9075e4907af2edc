import type { LLMResponseEvent } from "../../../contract";

/** An event that the tool loop reports while it runs. Each has only one of the fields. */
export type LoopEvent = Omit<LLMResponseEvent, "id">;
export type Emit = (event: LoopEvent) => void;
