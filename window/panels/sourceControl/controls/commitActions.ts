/**
 * Decides from the state of the working files and branch which of four actions is offered first
 * and which can be run.
 */
export type CommitAction = "commit" | "commitAll" | "push" | "pull";

export interface CommitSituation {
  hasMessage: boolean;
  hasStaged: boolean;
  hasUnstaged: boolean;
  /** whether anything but new files has changed */
  hasTracked: boolean;
  ahead: number;
  behind: number;
}

/** The action that the user most likely wants next. */
export function pickPrimaryCommitAction({
  hasMessage,
  hasStaged,
  hasUnstaged,
  ahead,
  behind,
}: CommitSituation): CommitAction {
  // Staged files win even without a message. The button then shows a disabled commit, not a push.
  if (hasStaged) return "commit";
  if (hasMessage && hasUnstaged) return "commitAll";
  if (behind > 0) return "pull";
  if (ahead > 0) return "push";
  // With edits but no message, 2 incoming commits give a pull. With none in either direction it is
  // `commitAll`.
  return hasUnstaged ? "commitAll" : "commit";
}

export function isActionEnabled(
  action: CommitAction,
  { hasMessage, hasStaged, hasTracked }: CommitSituation,
): boolean {
  if (action === "push" || action === "pull") return true;
  return hasMessage && (action === "commitAll" ? hasTracked : hasStaged);
}
