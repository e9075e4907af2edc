import { ignore, refuse } from "../refuse";

export const modelsChannels = () => ({
  requests: refuse("This part of Vantre", [
    "providers:get",
    "providers:set",
    "on-provider-load",
    "on-merge-model-update",
    "provider:list-models",
    "provider:discover-models",
    "probe-local-models",
    "project:set-merge-model",
    "project:get-merge-model",
  ]),
  messages: ignore([]),
});
