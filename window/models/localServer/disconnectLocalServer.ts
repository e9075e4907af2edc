/*
 * Takes the models of one stopped local server out of the local engine provider and tells the
 * caller what was done. The address and the provider are checked before the store is touched, so
 * the two early answers change nothing. Addresses are compared by origin, so a trailing /v1
 * doesn't matter.
 */
import { isManualModel } from "../../catalogue";
import { useGlobalStore } from "../../core";
import { stopTrying } from "../keys/outages";
import { findLocalEngineProvider } from "./findLocalEngineProvider";
import { isSameLocalServer, localServerOrigin } from "./localEndpoints";

export interface LocalDisconnection {
  status: "no-endpoint" | "no-local-provider" | "disconnected" | "not-connected";
  providerId: string | null;
  removed: number;
}

/** Removes the models of a server that has stopped. Models that the user has added stay. */
export function disconnectLocalServer(address: string): LocalDisconnection {
  const { providers, updateProviderFields, updateApiKeyValidationStatus } = useGlobalStore.getState();
  if (!localServerOrigin(address)) return { status: "no-endpoint", providerId: null, removed: 0 };
  const provider = findLocalEngineProvider(providers);
  if (!provider) return { status: "no-local-provider", providerId: null, removed: 0 };

  const { id: providerId, apiEndpoint } = provider;
  // A model without its own endpoint counts as served at the provider's.
  const models = provider.models.filter(
    (model) => isManualModel(model) || !isSameLocalServer(model.apiEndpoint || apiEndpoint, address),
  );
  const removed = provider.models.length - models.length;
  const isPointedThere = isSameLocalServer(apiEndpoint, address);
  if (removed === 0 && !isPointedThere) return { status: "not-connected", providerId, removed };
  if (removed > 0) updateProviderFields(providerId, { models });
  // With the provider at port 1234, stopping an engine at port 5555 leaves the key status alone.
  if (isPointedThere) {
    stopTrying(providerId);
    updateApiKeyValidationStatus(providerId, { status: "idle" });
  }
  return { status: "disconnected", providerId, removed };
}
