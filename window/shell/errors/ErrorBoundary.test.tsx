// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import "../../i18n";
import { ErrorBoundary } from "./ErrorBoundary";
import { isBenignEditorTeardownError } from "./isBenignEditorTeardownError";

// React logs the errors that a boundary catches, which would clutter the test output.
beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}));
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

function Broken(): never {
  throw new Error("Boom");
}

test("a report that couldn't be sent is shown as such, and can be sent again", async () => {
  // With the reports offer the button reads Report Error; without it the screen would offer to
  // save the report instead.
  const host = createFakeTransport({ "offers:get-sync": { reports: true } });
  // Taken in order by shift: the first report fails, the second succeeds.
  const answers = [
    { success: false, error: "The service is down" },
    { success: true, issueNumber: 1 },
  ];
  host.answer("error:getRecentLogs", () => "");
  host.answer("error:sendErrorReport", () => answers.shift());
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  render(
    <ErrorBoundary>
      <Broken />
    </ErrorBoundary>,
  );
  const report = screen.getByText<HTMLButtonElement>("Report Error");
  fireEvent.click(report);
  // The first click has already disabled the button, so this one sends nothing. That's why three
  // clicks end in two reports below.
  fireEvent.click(report);
  // Lets the pending promises of the report settle before the screen is examined.
  await act(async () => {});
  expect(screen.getByRole("alert").textContent).toBe("The service is down");
  expect(report.disabled).toBe(false);
  await act(async () => void fireEvent.click(report));
  expect(screen.queryByRole("alert")).toBeNull();
  expect(screen.getByText("Error Reported Successfully.")).toBeTruthy();
  expect(host.sent.filter(([channel]) => channel === "error:sendErrorReport")).toHaveLength(2);
});

const inEditor = "at dispose (node_modules/monaco-editor/esm/vs/editor.js)";
// The store message is enough by itself. Otherwise the stack must point to the editor, and the
// name or the message must fit too. The last case is a thrown string, which has no fields to
// examine and so isn't benign.
test.each([
  [true, { message: "Encountered errors while disposing of store" }],
  [true, { name: "AggregateError", stack: inEditor }],
  [true, { message: "Model is disposed!", stack: inEditor }],
  [false, { message: "Cannot read x", stack: inEditor }],
  [false, { name: "AggregateError", stack: "at View (index.js)" }],
  [false, "disposing"],
])("whether an error is only the editor's farewell: %s", (isBenign, error) => {
  expect(isBenignEditorTeardownError(error)).toBe(isBenign);
});
