import { expect, it } from "vitest";
import { practicePreset as hosted } from "../../../tests/support/agentRun";
import { chooseAgentModel } from "./agentModels";

const local = { ...hosted, apiEndpoint: "http://localhost:5000/v1" };

it("keeps the agents of a local chat on this machine, unless the user chose a model for agents", () => {
  const models = { main: local, helper: hosted, custom: hosted, providers: [] };
  expect(chooseAgentModel({ ...models, mode: "helper" }).preset).toBe(local);
  expect(chooseAgentModel({ ...models, mode: "custom" }).preset).toBe(hosted);
  expect(chooseAgentModel({ ...models, mode: "helper", main: { ...hosted } }).preset).toBe(hosted);
});
