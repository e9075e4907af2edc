import type { HostOffers } from "../../../contract";

/** Whether the host has this service. That doesn't change while the window is open. */
export const hostOffers = (service: keyof HostOffers): boolean =>
  globalThis.window?.hostAPI?.offers?.[service] === true;
