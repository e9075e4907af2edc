// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createBridge } from "../../bridge";
import { setConnection } from "../../bridge/connected";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { useGlobalStore } from "../../core";
import { invokeCompanionAction } from "./invokeCompanionAction";

it("reports nothing as done that no host has heard of", async () => {
  Object.assign(
    window,
    createBridge(createFakeTransport(), { isDictationWindow: false, isExecutorWindow: false }),
  );
  const { companionConfig } = useGlobalStore.getState();
  // Being on the always-allowed list, the action can't stop at a question that nobody here would
  // answer.
  const before = { ...companionConfig, muted: false, alwaysAllowedActions: ["companion.mute"] };
  useGlobalStore.setState({ companionConfig: before });
  // The lost connection makes `requireHost` throw before the action's own code runs, so `muted`
  // must keep its old value.
  setConnection("lost");
  expect(await invokeCompanionAction("companion.mute", { enabled: true })).toMatchObject({
    ok: false,
    message: "Connection lost",
  });
  expect(useGlobalStore.getState().companionConfig.muted).toBe(false);
  setConnection("connected");
  // The same call now succeeds, which shows that the connection alone caused the failure above.
  expect(await invokeCompanionAction("companion.mute", { enabled: true })).toMatchObject({ ok: true });
});
