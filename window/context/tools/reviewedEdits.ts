import type { ToolPayload } from "../../../contract";

const USER_CHOSE = "The user reviewed your changes in a diff viewer and chose which edits to keep.";

/** The result that the model reads if the user accepted only some of its changes. */
export const reviewedEditResult = (filepath: string): string =>
  `Edit to "${filepath}" completed. ${USER_CHOSE} Respect the user's selections - do not attempt to re-apply any changes to this file.`;

export const isReviewedEditResult = (payload: ToolPayload): boolean =>
  [payload?.raw, payload?.result].some((text) => typeof text === "string" && text.includes(USER_CHOSE));
