/*
 * Checks which preset chooseAgentModel returns in each mode, for a chat on a localhost preset and
 * for one on a hosted preset.
 */
import { expect, it } from "vitest";
import type { ProviderModel } from "../../../contract";
import { practicePreset as hosted } from "../../../tests/support/agentRun";
import { chooseAgentModel } from "./agentModels";

const local = { ...hosted, apiEndpoint: "http://localhost:5000/v1" };

it("keeps the agents of a local chat on this machine, unless the user chose a model for agents", () => {
  const models = { main: local, helper: hosted, custom: hosted, providers: [] };
  expect(chooseAgentModel({ ...models, mode: "helper" }).preset).toBe(local);
  expect(chooseAgentModel({ ...models, mode: "custom" }).preset).toBe(hosted);
  // The main preset is a copy here, so toBe, which compares identity, proves that the helper was
  // returned and not the equal main preset.
  expect(chooseAgentModel({ ...models, mode: "helper", main: { ...hosted } }).preset).toBe(hosted);
});

it("takes a chosen model from a provider that has a key, and for a local chat none online", () => {
  const models = [{ id: "large", name: "large" }] as ProviderModel[];
  // Both providers offer the same model and the one without a key comes first, so the key in the
  // result tells which was used.
  const providers = ["", "key"].map((apiKey) => ({ id: "p", name: "P", apiEndpoint: "", apiKey, models }));
  const { preset } = chooseAgentModel({ main: hosted, mode: "llm", providers }, "large");
  expect(preset).toMatchObject({ model: "large", apiKey: "key" });
  expect(chooseAgentModel({ main: local, mode: "llm", providers }, "large").preset).toBe(local);
});
