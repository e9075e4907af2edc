// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { useBenchmarkRunSetup } from "./useBenchmarkRunSetup";

it("shows a set-up that went on while the settings were closed", async () => {
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  let answer = () => {};
  // Holds back the answer to both tool probes, so the first step stays running until the test
  // releases it.
  const stdout = new Promise((resolve) => (answer = () => resolve({ stdout: "", stderr: "not found" })));
  host.answer("bgcmd:runOnce", () => stdout);
  const open = () => renderHook(() => useBenchmarkRunSetup("/p"));
  const first = open();
  // The set-up's promise is dropped on purpose. Awaiting it here would never end, because the
  // answer comes later.
  await act(async () => void first.result.current[1].handleSetupRequirements());
  first.unmount();

  // A new hook instance, which can know of the running set-up only through the shared store.
  const { result } = open();
  expect(result.current[0]).toMatchObject({ setupState: "running", setupStepStatus: { check: "running" } });
  await act(async () => answer());
  await expect.poll(() => result.current[0].setupState).toBe("failed");
  expect(result.current[0].setupLog).toContain("Missing tools: git docker");
});
