import type { ContextNeeds } from "../context";
import { abortSessionWorkflow } from "./stop/abortSessionWorkflow";

/** For `connectContext`. */
export const composerForContext = { abortSessionWorkflow } satisfies Partial<ContextNeeds>;
