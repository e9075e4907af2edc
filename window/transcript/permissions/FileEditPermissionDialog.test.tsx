// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import type { PermissionInfo } from "../../../contract";
import { FileEditPermissionDialog } from "./FileEditPermissionDialog";

it("is never on screen without the change that it asks about", () => {
  const info = {
    type: "file_editing",
    action: "edit",
    filepath: "/app/a.ts",
    changed: { line: 1, before: "old text\n", after: "new text\n" },
  } as Extract<PermissionInfo, { type: "file_editing" }>;
  const answers = { onDeny: vi.fn(), onApprove: vi.fn(), onAlwaysAllow: vi.fn() };
  render(<FileEditPermissionDialog callId="call" info={info} {...answers} />);
  // Not awaited: a click right after the first frame must not be a blind one.
  expect(screen.getByRole("group").textContent).toMatch(/old text.*new text.*Yes/);
});
