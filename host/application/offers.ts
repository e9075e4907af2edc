import type { HostOffers } from "../../contract";

/** Vantre's window hides these features, since there are no online services for them. */
export const HOST_OFFERS: HostOffers = { account: false, reports: false, updates: false, phoneAccess: false };
