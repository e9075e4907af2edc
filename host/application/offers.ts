import type { HostOffers } from "../../contract";

/** These features need online services, which don't exist for this program. So the window hides them. */
export const HOST_OFFERS: HostOffers = { account: false, reports: false, updates: false, phoneAccess: false };
