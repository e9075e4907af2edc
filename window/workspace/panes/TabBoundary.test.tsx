// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { TabBoundary } from "./TabBoundary";

function View({ id }: { id: string }) {
  if (id === "damaged") throw new Error("A message has no text.");
  return <p>{id}</p>;
}

it("keeps a tab's failure to that tab", () => {
  // React also reports a caught error on the console, which would clutter the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const tab = (id: string) => (
    <TabBoundary tabId={id}>
      <View id={id} />
    </TabBoundary>
  );
  // Each rerender keeps the same boundary instance, so the last step shows that a new `tabId`
  // clears the failure.
  const { rerender } = render(tab("first"));
  rerender(tab("damaged"));
  expect(screen.getByRole("alert").textContent).toContain("A message has no text.");
  rerender(tab("sound"));
  screen.getByText("sound");
});
