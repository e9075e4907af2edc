/**
 * Task graphs: a chat's agent splits a goal into a plan of tasks, and child chats carry them out.
 *
 * - `store/` holds each plan as the views show it and as it's saved. The host decides which tasks may start.
 * - `runner/` creates one orchestrator for each running plan, and connects it to the host's events and the window's
 *   chats.
 * - `orchestrator/` takes a task through its steps. Discovery writes tests, which must fail. Implementation tries one
 *   model after another until the tests pass. If none succeeds, a self-review, then a revision agent and finally the
 *   user decide.
 * - `views/` are the plan's card in the chat and mission control.
 *
 * A plan can run unattended, because
 *
 * - a task stops early only through `park` (`orchestrator/run.ts`), and then waits for the user, who sees the reason;
 * - no agent starts to implement before `mayBegin` (`orchestrator/implementation.ts`) allows it: the current tests have
 *   failed, and the user has read every warning;
 * - the host knows which window runs a plan (`host/chats/planOwners.ts`). Other windows read its record, but never
 *   write it.
 *
 * A window without a plan loads only the store.
 */
export {
  countWorkingPlans,
  dagActions,
  isDagChildChat,
  onPlanNeedsInput,
  runningPlans,
  sessionOf,
  useChatsBehindPlans,
  useHasTaskGraph,
  usePlansNeedingInput,
} from "./store/dagStore";
export { followTaskGraphs } from "./store/followTaskGraphs";
export { PlanRunners, taskGraphForTranscript } from "./views";
