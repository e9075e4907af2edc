/*
 * Reports phone access as switched off, with fixed values except for the device name, which is the
 * computer's host name.
 */
import { hostname } from "node:os";
import type { RemoteAccessStatus } from "../../contract";

export const phoneAccessStatus = (): RemoteAccessStatus => ({
  isEnabled: false,
  isForcedByEnv: false,
  connection: "off",
  attachedClientCount: 0,
  deviceName: hostname(),
  relayUrl: "",
  reason: "This version of Vantre has no relay that a phone could connect through.",
});
