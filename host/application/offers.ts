import type { HostOffers } from "../../contract";

/** Each of these features needs an online service, and this program has none. */
export const HOST_OFFERS: HostOffers = { account: false, reports: false, updates: false, phoneAccess: false };
