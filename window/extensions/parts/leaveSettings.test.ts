// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { openInBrowserTab, openInEditor } from "./leaveSettings";

it("opens files and pages outside when no project is open, and leaves the settings open", () => {
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // Collects all three effects in one list, in order. A "closed" entry would make the comparison
  // fail, which proves that the settings stay open. No project is set up, so `hasTabs` is false
  // and both calls go to the host.
  const done: string[] = [];
  window.addEventListener("close-settings", () => done.push("closed"));
  host.answer("os:open-path", (path: string) => done.push(path));
  host.answer("browser:open-external", (url: string) => done.push(url));
  openInEditor("/skills/mine/SKILL.md");
  openInBrowserTab("https://a.example/", "A");
  expect(done).toEqual(["/skills/mine/SKILL.md", "https://a.example/"]);
});
