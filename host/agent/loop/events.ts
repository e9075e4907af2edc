import type { LLMResponseEvent } from "../../../contract";

/** What a loop reports while it runs, one field at a time. */
export type LoopEvent = Omit<LLMResponseEvent, "id">;
export type Emit = (event: LoopEvent) => void;
