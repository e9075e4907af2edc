import type { ToolPayload } from "../../../contract";

const USER_CHOSE = "The user reviewed your changes in a diff viewer and chose which edits to keep.";

/** What the model reads when the user picked among the changes of its edit. */
export const reviewedEditResult = (filepath: string): string =>
  `Edit to "${filepath}" completed. ${USER_CHOSE} Respect the user's selections - do not attempt to re-apply any changes to this file.`;

export const isReviewedEditResult = (payload: ToolPayload): boolean =>
  [payload?.raw, payload?.result].some((text) => typeof text === "string" && text.includes(USER_CHOSE));
