import type { HostOffers } from "../../../contract";

/** Whether the host has that service. It doesn't change while the window is open. */
export const hostOffers = (service: keyof HostOffers): boolean =>
  globalThis.window?.hostAPI?.offers?.[service] === true;
