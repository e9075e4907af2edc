import { PERMISSION_MODE_LABELS, PermissionMode } from "./permissionModes";

const MODE = `"${PERMISSION_MODE_LABELS[PermissionMode.EverythingYes]}"`;

/** What the agent reads when the first option of its question was chosen because nobody answered. */
export const autoAnswerSelectionNote = (answer: string, seconds: number): string =>
  `${answer}\n[Auto-selected after ${seconds}s of user inactivity in ${MODE} mode. The first-listed option is the assistant's recommended default; treat this as a default choice, not an explicit user decision, and note it in your final summary.]`;

/** What the agent reads when nobody answered a question without options. */
export const autoAnswerTimeoutNote = (seconds: number): string =>
  `No response from the user within ${seconds} seconds (auto-answer in ${MODE} mode). Choose the most reasonable answer yourself, continue the task, and note the decision — it was not an explicit user decision — in your final summary.`;
