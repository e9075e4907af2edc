// @vitest-environment happy-dom
import { act, renderHook, waitFor } from "@testing-library/react";
import { beforeEach, expect, test } from "vitest";
import type { LLMResponseEvent, ModelProvider } from "../../../contract";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { buildPreset } from "../../catalogue";
import { openFakeHost } from "../../context/testing/openFakeHost";
import { useGlobalStore } from "../../core";
import { useChangeExplanations } from "./useChangeExplanations";

const model = { id: "m", name: "m", temperature: 1, top_p: 1 };
const provider: ModelProvider = {
  id: "p",
  name: "P",
  apiEndpoint: "https://p.example",
  apiKey: "k",
  models: [model],
};

let host: ReturnType<typeof openFakeHost>;
/**
 * Payloads in the order of sending, so place 0 is the first request of the test.
 */
const requests = () => host.callsOf("llm:request").map(([payload]) => payload as { id: string });
/** Answers the request at this position with an event. */
const answer = (place: number, event: Omit<LLMResponseEvent, "id">) =>
  act(async () => host.emit("llm:response", { id: requests()[place]?.id ?? "", ...event }));
const say = (place: number, text: string) => answer(place, { delta: { type: "content", text } });

/**
 * Renders the hook and returns helpers. State is read through a function because result.current is
 * replaced on each render.
 */
function open() {
  const { result } = renderHook(useChangeExplanations);
  const ask = async (change: number) => {
    const before = requests().length;
    act(() => result.current.onExplanationRequest(change, "old", "new"));
    // The request leaves asynchronously. Without waiting for it, a following answer would find no
    // request at its place and carry an empty id.
    await waitFor(() => expect(requests()).toHaveLength(before + 1));
  };
  return { result, ask, state: () => result.current.explanationState };
}

// A new host for each test starts the request count at zero. The hook sends nothing without a
// model, hence the provider and the preset.
beforeEach(() => {
  host = openFakeHost(createFakeTransport());
  useGlobalStore.setState({
    providers: [provider],
    apiKeyValidationStatus: { p: { status: "valid" } },
    selectedMergeModelPreset: buildPreset(provider, model),
  });
});

test("the change asked for last is explained, and each only once", async () => {
  const { result, ask, state } = open();
  await ask(0);
  await ask(1);
  await say(1, "Renames it.");
  // This text belongs to the older request, so it must not replace the shown one, yet it has to be
  // collected for later.
  await say(0, "Adds a check.");
  expect(state()).toEqual({ diffIndex: 1, isLoading: true, explanation: "Renames it." });
  await answer(1, { done: true });
  await answer(0, { done: true });
  expect(state()).toEqual({ diffIndex: 1, isLoading: false, explanation: "Renames it." });

  // Change 0 was never shown with its text, but that text was kept. It therefore appears at once,
  // without waiting, and the number of requests stays at two.
  act(() => result.current.onExplanationRequest(0, "old", "new"));
  expect(state()).toEqual({ diffIndex: 0, isLoading: false, explanation: "Adds a check." });
  expect(requests()).toHaveLength(2);
});

test("a closed explanation stays closed, and a failure is said", async () => {
  const { result, ask, state } = open();
  await ask(0);
  // Closing makes the running request outdated, so the text that arrives next must not open the
  // explanation again.
  act(() => result.current.onCloseExplanation());
  await say(0, "Too late.");
  expect(state().diffIndex).toBeNull();
  await ask(1);
  await answer(1, { error: "No credit left" });
  await waitFor(() => expect(state().isLoading).toBe(false));
  // The host's message is embedded in a translated sentence, so only a part of the text is
  // compared.
  expect(state().explanation).toContain("No credit left");
});
