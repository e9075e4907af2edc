// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useGlobalStore } from "../../core";
import "../../i18n";
import { WebSearchSection } from "./WebSearchSection";

/**
 * Both mocks resolve by default, so a test that needs a failure overrides a single call.
 */
const store = vi.fn(async (_key: string) => {});
const remove = vi.fn(async () => {});

beforeEach(() => {
  // Forgets the calls of the test before; the mocks keep their implementations.
  vi.clearAllMocks();
  useGlobalStore.setState({
    enableWebSearch: true,
    hasBraveSearchApiKey: false,
    setBraveSearchApiKey: store,
    clearBraveSearchApiKey: remove,
  });
});
afterEach(cleanup);

const field = () => screen.getByLabelText(/Brave Search API Key/) as HTMLInputElement;
const type = (value: string) => fireEvent.change(field(), { target: { value } });

test("a typed key is cleaned and stored when the field loses the focus", () => {
  render(<WebSearchSection />);
  // The text has blanks at both ends, a line separator (U+2028) inside and a line break. Exactly
  // "BSA-12" must arrive.
  type(" BSA-1\u20282\n ");
  fireEvent.blur(field());
  expect(store.mock.calls).toEqual([["BSA-12"]]);
  // Needs no waiting, because the field is emptied before the write is awaited.
  expect(field().value).toBe("");
});

test("Escape, blanks and a mere visit leave the stored key alone", () => {
  useGlobalStore.setState({ hasBraveSearchApiKey: true });
  render(<WebSearchSection />);
  expect(field().placeholder).toMatch(/^•+$/);
  // A visit without typing: a key is stored and nothing was edited, so the save returns early.
  fireEvent.blur(field());
  type("   ");
  fireEvent.blur(field());
  type("BSA-3");
  // Takes the place of the settings' own Escape listener, which sits on the window too.
  const closeSettings = vi.fn();
  window.addEventListener("keydown", closeSettings);
  fireEvent.keyDown(field(), { key: "Escape" });
  window.removeEventListener("keydown", closeSettings);
  expect(closeSettings).not.toHaveBeenCalled();
  fireEvent.blur(field());
  expect(store).not.toHaveBeenCalled();
  // The removal drops the text that is still being typed instead of saving it.
  type("BSA-4");
  fireEvent.click(screen.getByTestId("brave-search-delete-key"));
  expect(remove).toHaveBeenCalledOnce();
  expect(store).not.toHaveBeenCalled();
});

test("a vault that refuses is told under the field", async () => {
  store.mockRejectedValueOnce(new Error("locked"));
  render(<WebSearchSection />);
  type("BSA-5");
  fireEvent.blur(field());
  // The message appears only after the rejected promise is caught.
  await waitFor(() => screen.getByText("Failed to save API key. Please try again."));
});
