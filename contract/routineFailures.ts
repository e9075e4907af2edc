/** The usual reasons why a run fails, as stored in its note. The window recognises them by their exact words. */
export const ROUTINE_FAILURE_MESSAGES = {
  didntStart: "The run didn't start in time. It'll try again on its next run.",
  didntFinishStartup: "The run didn't finish starting up. It'll try again on its next run.",
  workspaceFailed: "The run couldn't set up its files. It'll try again on its next run.",
  gotStuck: "The run got stuck and was stopped. It'll try again on its next run.",
  modelQuiet: "The run stopped because the model went quiet. It'll try again on its next run.",
  noProgress: "The run stopped because the model stopped making progress. It'll try again on its next run.",
  endedWithError: "The run ended with an error. Open it to see what happened.",
  conversationMissing: "The run finished, but its conversation is missing (it may have been deleted).",
  interruptedRestart: "This run was interrupted when Vantre restarted.",
  stoppedByYou: "Stopped by you.",
  noInstructions: "This routine has no instructions. Edit it, say what it should do, and run it again.",
  noModel: "This routine has no model set. Open it, pick a model, and run it again.",
  badPermission:
    "This routine's permission setting isn't valid. Open it, choose a permission, and run it again.",
  timedOut: "Timed out. The run exceeded the maximum runtime and was stopped.",
  windowUnavailable: "The background window became unavailable before the run could start.",
  windowCrashed: "The background window for this run crashed or closed before it finished.",
  noWindowToRun: "Couldn't open a background window to run in.",
  worktreeNoProject:
    "No project is set for this worktree run. Pick a specific project, or open one in a window.",
  worktreesUnavailable: "Worktrees aren't available in this build.",
  genericFailure: "The run failed. Open it to see what happened.",
  noDetails: "The run failed, with no details. Open it to take a look.",
  apiKeyRejected: "Your model's API key was rejected. Update it in Settings → Models, then run again.",
  modelBusy: "The model is busy right now. It'll try again on its next run.",
  billingProblem: "There's a billing or quota problem with your model. Check your account, then run again.",
  serviceProblem: "The model service had a temporary problem. It'll try again on its next run.",
  networkProblem: "Couldn't reach the model (network problem). Check your connection, then run again.",
  projectArchived:
    "This project is archived, so the run was skipped. Unarchive the project to resume this routine.",
} as const;

/**
 * Derived from the keys above, so a new message is a new reason at once, and the patterns below
 * can't name a reason that has no message.
 */
export type RunFailureReason = keyof typeof ROUTINE_FAILURE_MESSAGES;

/**
 * Object.keys is typed as returning plain strings, so the cast restores the key type that the
 * lookup by reason needs.
 */
const ROUTINE_FAILURE_REASONS = Object.keys(ROUTINE_FAILURE_MESSAGES) as RunFailureReason[];

/** Other notes that mean the same as one above. "." stands for either apostrophe. */
const FAILURE_NOTE_PATTERNS: [RegExp, RunFailureReason][] = [
  [/background window stopped responding|was reclaimed|stopped responding and was ended/i, "gotStuck"],
  [
    /never finished booting|tab system didn.t register|didn.t register within|couldn.t get started in time/i,
    "didntStart",
  ],
  [/chat system wasn.t ready|finish getting ready in time/i, "didntFinishStartup"],
  [/creating the run.s chat failed|couldn.t set up its workspace/i, "workspaceFailed"],
  [
    /stream was aborted|stopped responding mid-turn|timed out: no output|round produced no output/i,
    "modelQuiet",
  ],
  [/the run stalled/i, "noProgress"],
  [/session could not be found|conversation couldn.t be found/i, "conversationMissing"],
];

/**
 * Looks for an exact message first, then takes the first pattern that matches anywhere in the
 * note, in any case. "Stream was aborted by the server" equals no message but matches a pattern,
 * so it gives "modelQuiet". The order of the patterns decides when several match: "Background
 * window stopped responding mid-turn" fits both "gotStuck" and "modelQuiet", and gives "gotStuck".
 * An error's own text that fits nothing gives null, so callers must be ready to show the note
 * itself. If the wording of a message changes, notes stored with the old words are recognised only
 * if a pattern covers them.
 */
export function reasonKeyForRunNote(note: string | null | undefined): RunFailureReason | null {
  // A run without a note has no reason. This also narrows the type to a string, which the
  // patterns' test needs.
  if (!note) return null;
  return (
    ROUTINE_FAILURE_REASONS.find((reason) => ROUTINE_FAILURE_MESSAGES[reason] === note) ??
    FAILURE_NOTE_PATTERNS.find(([pattern]) => pattern.test(note))?.[1] ??
    null
  );
}
