// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { type ScriptedProvider, startProvider } from "./support/provider";
import { openScriptedWindow } from "./support/scriptedWindow";
import { openTestbed, type Testbed } from "./support/testbed";

let service: ScriptedProvider;
let bed: Testbed;

beforeAll(async () => {
  // The two models cover two cases: one has a price and a limit in the model information below,
  // the other has to get its settings without them.
  service = await startProvider({ models: [{ id: "vantre-large" }, { id: "DeepSeek-V4" }] });
  bed = await openTestbed({ env: () => service.env });
});
afterEach(cleanup);
afterAll(() => Promise.all([bed.close(), service.stop()]));

/** A paying user's window whose discovery of the service's models waits until it's let go. */
async function signIn() {
  // Opens a scripted window, starts the setup in it and returns once the setup has asked for the
  // models. At that moment the answer is still held back, so a test can change things before it
  // calls letGo.
  const { core, host, global, vault } = await openScriptedWindow();
  const { useVantreAutoSetup } = await import("../window/models/hosted/useVantreAutoSetup");
  // The outer promise resolves with the function that releases the inner one. Awaiting it thus
  // means "discovery has been asked for", and calling the result lets the real request go on to
  // the testbed.
  const letGo = await new Promise<() => void>((isAsked) => {
    host.answer("auth:getVantreApiKey", () => "account-key");
    host.answer("provider:discover-models", async (asked: never) => {
      await new Promise<void>((resolve) => isAsked(resolve));
      return bed.client.request("provider:discover-models", asked);
    });
    host.answer("provider:model-info", () => ({
      data: [
        { model_name: "vantre-large", model_info: { input_cost_per_token: 2e-6, max_input_tokens: 500_000 } },
      ],
    }));
    // Starts from an empty list, so that models seen later can only come from this discovery.
    global().updateProviderFields("vantre", { models: [] });
    core.useAuthStore.setState({ authState: "authenticated", hasBilling: true });
    renderHook(useVantreAutoSetup);
  });
  const provider = (id: string) => global().providers.find((one) => one.id === id);
  const status = () => global().apiKeyValidationStatus.vantre?.status;
  return { account: core.useAuthStore, host, global, vault, letGo, provider, status };
}

it("fills in the hosted models without undoing what the user did meanwhile, and drops the key with the billing", async () => {
  const { account, host, global, vault, letGo, provider, status } = await signIn();
  const other = global().providers.find(({ id }) => id !== "vantre")?.id ?? "";
  // Changes another provider while the discovery is under way. If the setup wrote back a list of
  // providers that it read before asking, this key would be lost.
  global().updateProviderApiKey(other, "added-meanwhile");
  letGo();
  // The price of 2e-6 per token becomes 2 per million. "DeepSeek-V4" is stored in lower case with
  // the prefix "vantre-", while "vantre-large" already has it and doesn't get a second one.
  await expect
    .poll(() => provider("vantre")?.models)
    .toMatchObject([
      {
        id: "vantre-large",
        displayName: "Large",
        input_cpm: 2,
        max_tokens: 500_000,
        capabilities: { supportsVideo: true },
      },
      {
        id: "vantre-deepseek-v4",
        reasoning_effort: "high",
        capabilities: { requiresReasoningContentWithToolCalls: true },
      },
    ]);
  expect([status(), vault.vantre, provider(other)?.apiKey]).toEqual([
    "valid",
    "account-key",
    "added-meanwhile",
  ]);
  // One request for the information has to serve both models.
  expect(host.sent.filter(([channel]) => channel === "provider:model-info")).toHaveLength(1);

  // The act lets React's effects run before the checks. Losing the billing clears the key and the
  // status, but the two models stay in the list.
  await act(async () => account.setState({ hasBilling: false }));
  expect([status(), provider("vantre")?.apiKey || "", provider("vantre")?.models.length]).toEqual([
    "idle",
    "",
    2,
  ]);
});

it("stores no models for somebody who has signed out meanwhile", async () => {
  const { account, letGo, provider, status } = await signIn();
  // The user signs out between the question and its answer. The late answer must not fill the list
  // that signIn emptied.
  await act(async () => account.setState({ authState: "unauthenticated" }));
  letGo();
  await expect.poll(status).toBe("idle");
  expect(provider("vantre")?.models).toEqual([]);
});
