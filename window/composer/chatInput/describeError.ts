import { getHostErrorMessage } from "../../core";

/** What a failure says to the user, without the road on which it came from the host. */
export const describeError = (error: unknown): string => getHostErrorMessage(error) || String(error);
