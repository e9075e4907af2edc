import { getHostErrorMessage } from "../../core";

/** What a failure says to the user, without the technical words that the way from the host has put before it. */
export const describeError = (error: unknown): string => getHostErrorMessage(error) || String(error);
