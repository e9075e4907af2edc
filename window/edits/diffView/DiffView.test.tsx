// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { diffTexts } from "../../../contract/diffTexts";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { DiffView } from "./DiffView";

test("draws no change any more that was taken back, though another one begins at the same line", () => {
  const host = createFakeTransport();
  // The fake host returns the lines without colours.
  host.answer("highlight-syntax", (lines: string[]) => lines);
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const view = (before: string, after: string) => (
    <DiffView
      name="a.md"
      hunks={[{ oldStart: 1, newStart: 1, parts: diffTexts(before, after) }]}
      renderChange={(index) => <button type="button">{index}</button>}
    />
  );
  const before = "0\n1\n2\nold\n3\n4\n";
  const { rerender } = render(view(before, "1\n2\n3\nnew\n4\n"));
  rerender(view(before, "1\n2\nold\n3\nnew\n4\n"));
  expect(screen.getAllByRole("button").map((button) => button.textContent)).toEqual(["0", "1"]);
});
