import type { Bridge } from "../bridge";

/** The host's functions. Some tests run without a host, so callers must handle missing functions. */
export const hostAPI = (): Partial<Bridge["hostAPI"]> => window.hostAPI ?? {};
