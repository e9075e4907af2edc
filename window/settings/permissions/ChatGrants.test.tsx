// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import "../../i18n";
import { ChatGrants } from "./ChatGrants";

// Unmounts the list while the stub is still in place, so that a later test starts with an empty
// document and its own `hostAPI`.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

it("shows what a chat was allowed for good, and takes it back", async () => {
  const grants = [
    { kind: "bash", value: "git status" },
    { kind: "line", value: "rm -r build" },
  ];
  // Answers both channels: the load reads `granted` from it, and the removal ignores the result.
  const invoke = vi.fn(async (_channel: string, ..._args: unknown[]) => ({
    granted: { title: "Tidy up", grants },
  }));
  vi.stubGlobal("hostAPI", { ipc: { invoke } });
  render(<ChatGrants projectPath="/p" chatId="a" />);
  await screen.findByText("rm -r build");
  fireEvent.click(screen.getByRole("button", { name: "Remove: git status …" }));
  // The row leaves only after the awaited removal has resolved, so its absence has to be waited
  // for.
  await vi.waitFor(() => expect(screen.queryByText("git status …")).toBeNull());
  expect(invoke.mock.lastCall).toEqual(["chat:removePermission", "/p", "a", "bash", "git status"]);
  // `getByText` throws when nothing matches, so this line checks that the other grant stayed.
  screen.getByText("rm -r build");
});
