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
  const {
    providers,
    apiKeyValidationStatus,
    updateApiKeyValidationStatus,
    updateLocalServerConnectionState,
  } = useGlobalStore.getState();
  const provider = findLocalEngineProvider(providers);
  if (!provider) return;
  const found = port ? `http://localhost:${port}` : undefined;
  const isOf = (address?: string) => (model: ProviderModel) =>
    !isManualModel(model) && isSameLocalServer(model.apiEndpoint, address);
  // Keeps the chosen address if its models are listed. It's also kept if the found server's are: that server
  // was connected before, so the user has chosen another one on purpose.
  if (provider.models.some(isOf(provider.apiEndpoint)) || provider.models.some(isOf(found)))
    return listOwnServer(provider);
  if (found) return void (await connectLocalServer(found));
  // The chosen server may be at a port that isn't searched.
  if (apiKeyValidationStatus[provider.id]?.status === "invalid") return listOwnServer(provider);
  // The stored state of the connection comes from an earlier run, so it's reset.
  updateApiKeyValidationStatus(provider.id, { status: "idle" });
  updateLocalServerConnectionState(provider.id, { isFetching: false });
  const wasUsed = provider.apiEndpoint !== LOCAL_PROVIDER.apiEndpoint;
  if (wasUsed) tryAgainLater(provider.id, () => void showLocalServer().catch(() => {}));
}
