import { getFirstRoundPromptTokens, isLocalPreset } from "../../../catalogue";
import { chatStore } from "../../../chat";
import { i18n } from "../../../i18n";
import { failureText } from "../../stream/readFailure";
import type { TurnCall } from "../turnCall";
import {
  type OverflowAction,
  SUMMARIES_FIRST,
  summarizeEarlierTurns,
  summarizeRunningTurn,
  USUAL_ORDER,
} from "./actions";
import { evictableShare } from "./evictToolResults";
import { estimatePrompt, measurePrompt, overageOf, serverPromptOf } from "./promptSize";
import { Restarts } from "./restarts";
import { retryShortened } from "./retryShortened";

const FEW_EVICTABLE = 0.25;

/** One climb up the ladder. */
interface Climb {
  restarts: Restarts;
  /** the estimate before anything was taken away since the last request */
  sizeBefore: number | null;
  lastTried?: OverflowAction;
}

/**
 * Brings a turn whose prompt has outgrown the model's window back into it: takes something away, sends the
 * rest again, and takes more away as long as that is still too long. Afterwards the turn either has an
 * answer, or a failure that says why not.
 */
export async function runOverflowLadder(call: TurnCall): Promise<void> {
  const isOwnBudget = isBudgetEscalation(call.failure?.error);
  await call.processor.flushPartial();
  const summariesFirst =
    (isOwnBudget && isLocalPreset(call.preset, [])) || (await evictableShare(call)) < FEW_EVICTABLE;
  const climb: Climb = { restarts: new Restarts(call), sizeBefore: null };
  let waiting = [...(summariesFirst ? SUMMARIES_FIRST : USUAL_ORDER)];
  let verdict: Verdict = "go on";
  for (let action = waiting.shift(); action && verdict !== "end"; action = waiting.shift()) {
    verdict = await tryAction(call, climb, action);
    if (verdict === "restart") waiting = [...SUMMARIES_FIRST];
  }
  if (isOwnBudget) askForCompaction(call, climb.lastTried);
  if (verdict === "end") return;
  call.log("Overflow ladder exhausted — terminal (server still rejects)");
  call.failure = { error: new Error(i18n.t("chat:errors.contextWindowIrreducible")), isOverflow: false };
}

/** "end": the turn has an answer, another failure, or was stopped. */
type Verdict = "go on" | "restart" | "end";

async function tryAction(call: TurnCall, climb: Climb, action: OverflowAction): Promise<Verdict> {
  const { rounds = 1 } = action;
  for (let round = 0; round < rounds; round++) {
    if (call.isStopped) return "end";
    const promptBefore = serverPromptOf(call);
    const size = await measurePrompt(call);
    climb.sizeBefore ??= size;
    call.log(
      `Overflow ladder: action=${action.name} localEst(indicative)=${size ?? "unknown"} serverPrompt=${promptBefore} overage=${overageOf(call)}`,
    );
    if (!(await reduce(call, action))) return "go on";
    if (action.isEviction && !(await freesEnough(call, climb))) return "go on";
    climb.lastTried = action;
    if (!(await retryShortened(call, action.stripsToolResults ?? false))) continue;
    if (call.isStopped || !call.failure?.isOverflow) return "end";
    const hasGained = hasReclaimed(call, promptBefore);
    if (rounds > 1 && !hasGained) return "go on";
    if (climb.restarts.take()) {
      climb.sizeBefore = null;
      return "restart";
    }
    climb.sizeBefore = null;
  }
  return "go on";
}

/** Shortens the prompt in one way. If that fails, it counts as having gained nothing. */
async function reduce(call: TurnCall, action: OverflowAction): Promise<boolean> {
  try {
    return await action.reduce(call);
  } catch (error) {
    call.log(`Overflow ladder: action=${action.name} failed: ${failureText(error, "unknown")}`);
    return false;
  }
}

/** A gain too small for another request still counts together with the next eviction. */
async function freesEnough(call: TurnCall, { sizeBefore }: Climb): Promise<boolean> {
  const overage = overageOf(call);
  const size = await estimatePrompt(call);
  if (overage <= 0 || sizeBefore === null || size === null) return true;
  return sizeBefore - size >= overage;
}

function hasReclaimed(call: TurnCall, promptBefore: number): boolean {
  const after = (call.result && getFirstRoundPromptTokens(call.result)) || serverPromptOf(call);
  return promptBefore === 0 || after === 0 || after < promptBefore;
}

/** The host itself found the prompt too long for the budget, before any provider refused it. */
function isBudgetEscalation(error: unknown): boolean {
  const { isProactiveOverflowEscalation } = (error ?? {}) as { isProactiveOverflowEscalation?: boolean };
  return (
    isProactiveOverflowEscalation === true ||
    failureText(error, "").includes("escalating for persisted compaction")
  );
}

/** Only a summary shortens the chat itself. Unless one was just made, the next turn begins with one. */
function askForCompaction({ chatId }: TurnCall, lastTried: OverflowAction | undefined): void {
  if (!lastTried || lastTried === summarizeEarlierTurns || lastTried === summarizeRunningTurn) return;
  chatStore.getState().updateChatState({ compactionPendingReason: "overflow-payload-only-recovery" }, chatId);
}
