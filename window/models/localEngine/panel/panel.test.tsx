// @vitest-environment happy-dom
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it } from "vitest";
import type { LocalEngineSnapshot, LocalModelCandidate } from "../../../../contract";
import { createChannels } from "../../../bridge/channels";
import { createLocalLlmAPI } from "../../../bridge/createBridge";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import "../../../i18n";
import { formatByteRate, formatByteSize, formatPrewarmDuration } from "./amounts";
import { LocalModelInstallPanel } from "./LocalModelInstallPanel";

const GB = 1024 ** 3;
/**
 * By default 7 GB are still to be downloaded: 8 GB in total less the 1 GB already present.
 */
const candidate = (id: string, more: Partial<LocalModelCandidate>): LocalModelCandidate => ({
  entry: { id, displayName: id, quant: "Q4", parameterLabel: "8B", primaryFile: "" },
  eligible: true,
  totalBytes: 8 * GB,
  alreadyPresentBytes: GB,
  ...more,
});
/**
 * The free space equals the 7 GB that are missing, so a shortage can come only from the margin
 * that `spaceNeededFor` adds. "Large" fails on memory instead, with 20 GB required and 8 GB
 * available.
 */
const SNAPSHOT: LocalEngineSnapshot = {
  disk: { freeBytes: 7 * GB },
  install: { phase: "idle", files: [] },
  engine: { status: "stopped" },
  installed: ["one", "two"].map((modelId) => ({ modelId, displayName: modelId, directory: "" })),
  selection: {
    recommended: { id: "Small", displayName: "Small", quant: "Q4" },
    isBelowRequirements: false,
    candidates: [
      candidate("Small", {}),
      candidate("Large", {
        eligible: false,
        reason: { kind: "memory", requiredBytes: 20 * GB, availableBytes: 8 * GB },
      }),
    ],
  },
};

let host: ReturnType<typeof createFakeTransport>;
const sent = (channel: string) => host.sent.filter(([name]) => name === channel).map(([, value]) => value);
/**
 * The asynchronous `act` lets the promises and state updates that a click sets off settle before
 * the next check. `at` picks one of several matches.
 */
const press = (name: string | RegExp, role = "button", at = 0) =>
  act(async () => screen.getAllByRole(role, { name })[at].click());

// The answers and the API must be in place before rendering, because the panel requests its state
// on mount. The empty list of working chats lets commands run without asking the user.
beforeEach(async () => {
  host = createFakeTransport();
  host.answer("local-llm:get-state", () => SNAPSHOT);
  host.answer("local-llm:working-chats", () => []);
  window.localLlmAPI = createLocalLlmAPI(createChannels(host));
  await act(async () => void render(<LocalModelInstallPanel />));
});
afterEach(cleanup);

// No handler answers the install request, so the alert shows that it reached the host and that its
// failure reaches the user. The press on "Large" must send nothing.
it("warns of a full disk but lets the user try, and refuses what the memory can't hold", async () => {
  screen.getByText(/Small needs 716.8 MB more free space/);
  await press("Choose a different model");
  await press(/Needs 20 GB, this system has 8 GB/, "menuitem");
  await press(/^Small/, "menuitem");
  expect(sent("local-llm:install")).toEqual(["Small"]);
  expect(screen.getByRole("alert").textContent).toBe("No handler registered for 'local-llm:install'");
});

it("uninstalls at the second press on one row, and lets no late state hide a newer event", async () => {
  // Holds back the next state request, so that the test decides when it's answered. The first
  // request was already answered during setup.
  let answer = (_state: LocalEngineSnapshot) => {};
  host.answer("local-llm:uninstall", () => {});
  host.answer("local-llm:get-state", () => new Promise((resolve) => (answer = resolve)));
  // The first press arms "one", whose button then has another name. The second press therefore
  // finds "two", arms it and disarms "one", so nothing has been sent yet.
  await press("Uninstall");
  await press("Uninstall");
  expect(sent("local-llm:uninstall")).toEqual([]);
  await press("Confirm uninstall");
  expect(sent("local-llm:uninstall")).toEqual(["two"]);

  // Arrives while the refresh after the uninstall is still waiting, so it must outlast the idle
  // install in the late answer. The fraction 0.456 is shown as 46 percent.
  await act(async () =>
    host.emit("local-llm:progress", { phase: "downloading", fraction: 0.456, files: [] }),
  );
  await act(async () => answer({ ...SNAPSHOT, installed: [] }));
  screen.getByText(/No models are installed/);
  expect(screen.getByRole("progressbar").getAttribute("aria-valuenow")).toBe("46");
});

// Units are powers of 1024, which is why 5e9 bytes give 4.7 GB and 500,000 bytes per second give
// 488 KB/s.
it.each([
  [formatByteSize, Number.NaN, "0 B"],
  [formatByteSize, 1_048_576, "1 MB"],
  [formatByteSize, 5e9, "4.7 GB"],
  [formatByteRate, 500_000, "488 KB/s"],
  [formatPrewarmDuration, 61_000, "1m 01s"],
  [formatPrewarmDuration, 119_800, "2m 00s"],
])("writes amounts: %#", (format, value, text) => expect(format(value)).toBe(text));
