export { applyModelRefreshResults, type ModelRefreshResults } from "./discovery/applyModelRefreshResults";
export { discoverProviderModels, ModelDiscoveryError } from "./discovery/discoverProviderModels";
export { fetchModelInfo } from "./discovery/fetchModelInfo";
export { useVantreAutoSetup } from "./hosted/useVantreAutoSetup";
export { useLocalEngineStore } from "./localEngine/localEngineStore";
export {
  assertLocalEngineReady,
  LocalEngineUnavailableError,
  prepareLocalEngine,
} from "./localEngine/prepareLocalEngine";
export { subscribeLocalEngineState } from "./localEngine/subscribeLocalEngineState";
export { useLocalEngineProviderRegistration } from "./localEngine/useLocalEngineProviderRegistration";
export { withInstalledModel } from "./localEngine/withInstalledModel";
export * from "./localServer/connectLocalServer";
export * from "./localServer/disconnectLocalServer";
export { findLocalEngineProvider } from "./localServer/findLocalEngineProvider";
export * from "./localServer/localEndpoints";
export { MainProvider, useMainContext } from "./mainContext/MainProvider";
export * from "./mainContext/mainPresets";
export { connectModels } from "./needs";
export { ModelSelector } from "./picker/ModelSelector";
export { selectionDisplayNames } from "./settings/codeMap/namingModels";
export { showLocalServer } from "./start/showLocalServer";
export * from "./views";
