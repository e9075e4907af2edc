// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { createFakeTransport } from "../bridge/fakeTransport";
import { createMigrationAPI } from "../bridge/publishMigration";
import page from "../migration.html?raw";
import { showMigration } from "./showMigration";

/**
 * The cast suits the retry button. Other elements are only asked for what they share with it.
 */
const find = (id: string) => document.getElementById(id) as HTMLButtonElement;
const rows = () => [...document.querySelectorAll("li")].map((row) => [row.dataset.status, row.textContent]);

test("the move is shown step by step, and a failed one can be tried again", async () => {
  // Uses the real page, so the test fails if an id that the code needs is gone from it.
  document.body.innerHTML = page.slice(page.indexOf("<main>"), page.indexOf("</main>"));
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const host = createFakeTransport();
  showMigration(createMigrationAPI(host));
  // The fake host has no answer for the first request yet. Its failure is only logged, and the
  // page keeps the state of its markup.
  await vi.waitFor(() => expect(log).toHaveBeenCalled());
  expect([find("percent").textContent, rows()]).toEqual(["0%", []]);

  // The label with a tag must appear as text, and "skipped", a status without an icon, must count
  // as pending.
  host.emit("migration:progress", {
    overallPercent: 33.4,
    steps: [
      { label: "<b>Keys</b>", status: "completed" },
      { label: "Settings", status: "error" },
      { label: "Old files", status: "skipped" },
    ],
    errorMessage: "The disk is full.",
  });
  // The bar keeps the fraction, while the text is rounded: 33.4 gives "33%".
  expect([find("filled").style.width, find("percent").textContent]).toEqual(["33.4%", "33%"]);
  expect(rows()).toEqual([
    ["completed", "✓<b>Keys</b>"],
    ["error", "✕Settings"],
    ["pending", "Old files"],
  ]);
  expect([find("error").hidden, find("error").textContent, find("retry").hidden]).toEqual([
    false,
    "The disk is full.",
    false,
  ]);

  let finish = () => {};
  // Keeps the retry open until `finish` is called, so that the state in between can be checked.
  host.answer("migration:retry", () => new Promise<void>((resolve) => (finish = resolve)));
  find("retry").click();
  // The first click has disabled the button by now, so this one sends nothing.
  find("retry").click();
  expect([find("retry").disabled, find("retry").textContent]).toEqual([true, "Retrying..."]);
  expect(host.sent.filter(([channel]) => channel === "migration:retry")).toHaveLength(1);
  finish();
  await vi.waitFor(() => expect(find("retry").disabled).toBe(false));
  // Progress without a message hides the error and the button again. 99.5 is rounded up to "100%".
  host.emit("migration:progress", { overallPercent: 99.5, steps: [] });
  expect([find("percent").textContent, find("error").hidden, find("retry").hidden]).toEqual([
    "100%",
    true,
    true,
  ]);
});
