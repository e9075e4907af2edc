/** The error of a call that ended because the user sent a new message. */
export const TOOL_CANCELLED_BY_USER = "tool_cancelled_by_user";
