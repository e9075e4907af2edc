// @vitest-environment happy-dom
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { MemoryPanel } from "./MemoryPanel";

it("deletes a memory only after a second yes", async () => {
  const forget = vi.fn(async () => true);
  const list = async () => [{ file: "mia.md", title: "Mia", description: "Nut allergy", orphaned: false }];
  vi.stubGlobal("memoryAPI", { list, forget });
  render(<MemoryPanel path="/p" />);
  // Waits for the button, since the list loads only after the render.
  const press = async (name: string) => fireEvent.click(await screen.findByRole("button", { name }));
  await press("Forget Mia");
  await press("Cancel");
  await press("Forget Mia");
  // By now the dialog has been opened twice and cancelled once, and neither may delete anything.
  expect(forget).not.toHaveBeenCalled();
  // A string has to match the whole name, so this finds the dialog's button and not "Forget Mia"
  // in the row.
  await press("Forget");
  await waitFor(() => expect(screen.queryByText("Mia")).toBeNull());
  expect(forget).toHaveBeenCalledWith("/p", "mia.md");
});
