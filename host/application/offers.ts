import type { HostOffers } from "../../contract";

/** The window hides these features, since Vantre has no online services for them. */
export const HOST_OFFERS: HostOffers = { account: false, reports: false, updates: false, phoneAccess: false };
