/** The error of a call that ended because the user sent a new message. */
export const TOOL_CANCELLED_BY_USER = "tool_cancelled_by_user";

/** Why a call that has no result of its own ended; the model reads these. */
export const CALL_STOPPED = "Stopped by the user.";
export const CALL_BROKEN_OFF =
  "Broken off when the window or Vantre closed. It may have done part of its work.";
export const CALL_UNANSWERED = "The user didn't answer whether this call may run, so it didn't.";
