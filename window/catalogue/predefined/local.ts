import type { ModelProvider } from "../../../contract";

/** The provider for model servers on the user's machine, which list their own models. */
export const LOCAL_PROVIDER: ModelProvider = {
  id: "4",
  name: "Local",
  apiEndpoint: "http://localhost:8080/v1/",
  apiKey: "",
  isPredefined: true,
  isLocal: true,
  models: [],
};
