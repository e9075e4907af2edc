import type { HostOffers } from "../../contract";

/** No service stands behind this program. */
export const HOST_OFFERS: HostOffers = { account: false, reports: false, updates: false, phoneAccess: false };
