import type { Bridge } from "../bridge";

/** The host's members. A host may lack some of them; callers then do without. */
export const hostAPI = (): Partial<Bridge["hostAPI"]> => window.hostAPI ?? {};
