// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ModelProvider } from "../../../../contract";
import { buildPreset } from "../../../catalogue";
import { useGlobalStore } from "../../../core";
import { buildRequestLLMExtras } from "./requestExtras";

/**
 * The id is the same at every provider, so only the provider ids tell the models apart.
 */
const model = { id: "vantre-medium", name: "m", temperature: 1, top_p: 1 };
const provider = (id: string, apiKey = "", fields: Partial<ModelProvider> = {}): ModelProvider => ({
  id,
  name: id,
  apiEndpoint: `https://${id}.example`,
  apiKey,
  models: [model],
  ...fields,
});
const own = provider("own");
const hosted = provider("vantre", "", { isVantreProvider: true });
const helper = provider("helper", "helper-key");

/**
 * The rejection of images is filed under the ids of provider and model, which is why the main
 * model is expected to have visionEnabled false.
 */
const settings = {
  ...useGlobalStore.getState(),
  providers: [own, hosted, helper],
  providerApiKeys: { own: "stored" },
  selectedMergeModelPreset: buildPreset(helper, model),
  subagentModelPreset: null,
  enableGraphAugmentation: true,
  mediaRejections: { "own::vantre-medium": ["image" as const] },
};
/**
 * Each preset gets a key of its own, even one for the hosted provider, so that a test can see it
 * being refused there.
 */
const extras = (of: ModelProvider, withApiKeys: boolean) =>
  buildRequestLLMExtras(settings, { ...buildPreset(of, model), apiKey: "own-key" }, { withApiKeys });

it("gives each model its provider's key, and the hosted service never another's", () => {
  const { modelPreset, helperModelPreset, vantreMediumPreset, subagentModelPreset, availableProviders } =
    extras(own, true);
  expect(modelPreset).toMatchObject({
    apiKey: "own-key",
    enableGraphAugmentation: true,
    visionEnabled: false,
  });
  expect(helperModelPreset?.apiKey).toBe("helper-key");
  expect(helperModelPreset).not.toHaveProperty("enableGraphAugmentation");
  expect(vantreMediumPreset?.provider_id).toBe("vantre");
  expect(subagentModelPreset).toBeNull();
  // The list isn't tied to a preset, so the first provider shows its stored key and not the one
  // used for the main model.
  expect(availableProviders.map(({ apiKey }) => apiKey)).toEqual(["stored", undefined, "helper-key"]);
  // This preset did carry own-key, but a hosted model ignores it and no other source has a key.
  expect(extras(hosted, true).modelPreset).not.toHaveProperty("apiKey");
});

it("asks a model under its present name and temperature, at its provider's present address", () => {
  // The provider's model has lost its top_p since the preset was built, and the old value of 1
  // mustn't survive.
  const models = [{ ...model, temperature: 0.2, top_p: undefined }];
  const moved = { ...own, models, apiEndpoint: "http://localhost:5001", isLocal: true };
  const chosen = {
    ...buildPreset({ ...own, apiEndpoint: "http://localhost:5000" }, model),
    model: "local-id",
  };
  const { modelPreset } = buildRequestLLMExtras({ ...settings, providers: [moved] }, chosen, {
    withApiKeys: false,
  });
  expect(modelPreset).toMatchObject({ model: "m", temperature: 0.2, apiEndpoint: "http://localhost:5001" });
  expect(modelPreset.top_p).toBeUndefined();
});

it("can leave every key out", () => {
  // Searches the whole serialised result, so that a key in a nested preset or provider is found
  // too.
  expect(JSON.stringify(extras(own, false))).not.toMatch(/own-key|helper-key|stored/);
});
