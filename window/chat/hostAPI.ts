import type { Bridge } from "../bridge";

/** The host's functions. Some hosts lack a few of them, so callers must handle missing ones. */
export const hostAPI = (): Partial<Bridge["hostAPI"]> => window.hostAPI ?? {};
