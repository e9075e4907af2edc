import type { ProviderModel } from "../../../contract";
import { isManualModel, LOCAL_PROVIDER } from "../../catalogue";
import { useGlobalStore } from "../../core";
import { tryAgainLater } from "../keys/outages";
import { connectLocalServer, listOwnServer } from "../localServer/connectLocalServer";
import { findLocalEngineProvider } from "../localServer/findLocalEngineProvider";
import { isSameLocalServer } from "../localServer/localEndpoints";

/** Connects the model server on this machine, or reloads its models if it's already connected. */
export async function showLocalServer(): Promise<void> {
  const { port } = await window.hostAPI.probeLocalModels();
  const { providers, updateApiKeyValidationStatus, updateLocalServerConnectionState } =
    useGlobalStore.getState();
  const provider = findLocalEngineProvider(providers);
  const isListed = (model: ProviderModel) =>
    !isManualModel(model) && isSameLocalServer(model.apiEndpoint, provider?.apiEndpoint);
  if (!provider) return;
  if (provider.models.some(isListed)) return listOwnServer(provider);
  if (port) return void (await connectLocalServer(`http://localhost:${port}`));
  // The stored state of the connection comes from an earlier run, so it's reset.
  updateApiKeyValidationStatus(provider.id, { status: "idle" });
  updateLocalServerConnectionState(provider.id, { isFetching: false });
  const wasUsed = provider.apiEndpoint !== LOCAL_PROVIDER.apiEndpoint;
  if (wasUsed) tryAgainLater(provider.id, () => void showLocalServer().catch(() => {}));
}
