import { getHostErrorMessage } from "../../core";

/** The error's text for the user, without the technical prefixes that IPC adds. */
export const describeError = (error: unknown): string => getHostErrorMessage(error) || String(error);
