// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createFakeTransport } from "../bridge/fakeTransport";
import { chatStore } from "../chat";
import { getHelperModel } from "./helperModel";
import { testPreset } from "./testing/answerModel";
import { openFakeHost } from "./testing/openFakeHost";

it("gives a hosted helper no words of a chat that runs on this machine", () => {
  openFakeHost(createFakeTransport());
  const hosted = { ...testPreset(), provider_id: "far", apiEndpoint: "https://models.example/v1" };
  const local = { ...testPreset(), provider_id: "near", apiEndpoint: "http://localhost:5000/v1" };
  chatStore.getState().updateChatState({ mainModelPreset: hosted }, "public");
  chatStore.getState().updateChatState({ mainModelPreset: local }, "private");
  // A hosted main model sets no limit, so the helper is returned as it is.
  expect(getHelperModel("public", hosted)).toBe(hosted);
  expect(getHelperModel("private", local)).toBe(local);
  // The main model is local and the helper isn't, so the main model's effective preset is the
  // answer. Here that is null, and the caller gets no model instead of the hosted one.
  expect(getHelperModel("private", hosted)).toBeNull();
});
