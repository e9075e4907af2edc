// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import type { UnusableHelper } from "../../contract";
import { CodeMap } from "./CodeMap";

// The test compares all buttons in the document, so none may be left from the case before.
afterEach(cleanup);

const helper = (reason: UnusableHelper["reason"]) => ({
  source: "helper",
  reason,
  provider: "Vantre",
  model: "a-b",
});
/**
 * The provider decides the outcome of the same "auth" failure: "Vantre" leads to a text about the
 * account, another one to a text about the API key and a button for the settings.
 */
const failed = (provider: string) => ({
  health: "empty",
  build: { state: "failed", resumable: true, phase: "curating" },
  curationFailure: { kind: "auth", provider, model: "m" },
});
const unnamed = { curationReason: "no_provider" };

// Each row holds the status fields that differ from a ready map, the helper that can't be used,
// the expected text, and the buttons in their order on the page.
it.each([
  [unnamed, null, /naming it needs a model/, ["Open Settings"]],
  [
    unnamed,
    helper("signed_out"),
    /Vantre \/ a\u2011b, can't be used while you are signed out/,
    ["Open Settings"],
  ],
  [unnamed, helper("no_subscription"), /no active subscription/, ["Open Settings"]],
  [{ curationReason: "budget_exhausted" }, null, /budget is spent/, ["Rebuild"]],
  [failed("Vantre"), null, /couldn't verify your account/, ["Start over", "Resume"]],
  [failed("Other"), null, /Other rejected the API key/, ["Open Settings", "Start over", "Resume"]],
  [{ curated: true, healthReasonCode: "rebuild_failed" }, null, /last rebuild failed/, ["Rebuild"]],
  [
    { curated: true, namingSkipped: { helper: helper("signed_out") } },
    null,
    /Sign in to refresh/,
    ["Open Settings"],
  ],
  [
    {
      health: "building",
      build: { state: "building", phase: "extracting", completed: 12, total: 40, etaSeconds: 75 },
    },
    null,
    /12 of 40 files · About 1 min/,
    ["Stop"],
  ],
])(
  "says what stands in the way of %j, and offers the next step",
  async (status, unusableHelper, text, buttons) => {
    // The request for the map never settles, so the curated cases have no map to show, and their
    // buttons come from the notice above it.
    vi.stubGlobal("hostAPI", {
      codeMapStatus: async () => ({ health: "ready", builtAtIso: "", freshness: {}, ...status }),
      codeMapCanCurate: async () => ({ available: false, unusableHelper }),
      codeMapProject: () => new Promise(() => {}),
      onCodeMapStatusChanged: () => () => {},
    });
    render(<CodeMap path="/project" onRetry={() => {}} />);
    // The status arrives through a promise, so the text isn't there yet after the first render.
    await screen.findByText(text, {}, { timeout: 15_000 });
    expect(screen.getAllByRole("button").map(({ textContent }) => textContent)).toEqual(buttons);
  },
);
