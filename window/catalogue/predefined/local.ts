import type { ModelProvider } from "../../../contract";

/** A model server on the user's machine; its models are those that it lists. */
export const LOCAL_PROVIDER: ModelProvider = {
  id: "4",
  name: "Local",
  apiEndpoint: "http://localhost:8080/v1/",
  apiKey: "",
  isPredefined: true,
  isLocal: true,
  models: [],
};
