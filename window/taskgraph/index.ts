/**
 * Task graphs: a chat's agent plans a goal as tasks, and child chats carry them out.
 *
 * - `store/` holds each plan as the views show it and as it's saved. The host decides which tasks may start.
 * - `runner/` has one orchestrator for each plan that runs, and gives it the host's events and the window's chats.
 * - `orchestrator/` takes a task through its steps: discovery writes tests, which must fail; implementation climbs
 *   the ladder of models until they pass; else a self-review, a revision agent and at last the user decide.
 * - `views/` are the card in the chat and mission control.
 *
 * A plan can be left alone, because
 *
 * - a task stops before its end only through `park` (`orchestrator/run.ts`), and then waits for the user with its
 *   reason;
 * - no agent builds before `mayBegin` (`orchestrator/implementation.ts`) has let it: the tests have failed as they are
 *   now, and the user has read every warning;
 * - the host knows which window runs a plan (`host/chats/planOwners.ts`). The others read its record and never write
 *   it.
 *
 * Only the store is loaded before a window has a plan.
 */
export {
  countWorkingPlans,
  dagActions,
  isDagChildChat,
  onPlanNeedsInput,
  runningPlans,
  sessionOf,
  useHasTaskGraph,
  usePlansNeedingInput,
} from "./store/dagStore";
export { followTaskGraphs } from "./store/followTaskGraphs";
export { PlanRunners, taskGraphForTranscript } from "./views";
