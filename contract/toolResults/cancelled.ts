/** The error of a call that ended because the user sent a new message. */
export const TOOL_CANCELLED_BY_USER = "tool_cancelled_by_user";
/** What the model reads as the result of such a call. */
export const CANCELLED_FOR_MESSAGE =
  "The user cancelled this tool call in order to send you a new message. The tool did not complete — do not assume it succeeded or that its side effects happened. Read the user's message that follows and act on it; re-run the tool only if the user's message still calls for it.";

/** What the model reads if a call ended without a result of its own. */
export const CALL_STOPPED = "Stopped by the user.";
export const CALL_BROKEN_OFF =
  "Broken off when the window or Vantre closed. It may have done part of its work.";
/** for a call that needs consent, and that the model made together with one that the user denied */
export const CALL_AFTER_DENIAL = "Not run, since the user denied an earlier call in the same reply.";
/** for a command, since it often needs a file that the model has written in the same reply */
export const CALL_AFTER_FAILED_WRITE =
  "Not run, since an earlier call in the same reply couldn't write its file.";
/** for a call that still waited for the user's answer or consent */
export const CALL_UNANSWERED =
  "The user didn't answer here, so this call didn't run. The message that follows may be their answer.";
/** Follows a file's name, if somebody has changed the file before a call could write it. */
export const CHANGED_MEANWHILE = " was changed since you read it. Read it again, then repeat the change.";
