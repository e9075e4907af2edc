import type { AssistantMessage } from "../../../chat";

/** How one reply is to be written into the history. */
export interface ReplyHistory {
  message: AssistantMessage;
  keepFullToolCallIds: ReadonlySet<string>;
  /** the calls that a summary of the reply's older part stands for */
  coveredIds: ReadonlySet<string>;
  /** that summary; empty without one */
  summaryBlock: string;
  condensedAssistantText: boolean;
  /** the text at the end becomes a message of its own */
  unfoldTrailingText: boolean;
}
