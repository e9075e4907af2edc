/*
 * Runs an allowed edit through `grantsOf` and hands the resulting chat grants to `isGranted` with
 * a later edit, to check how far the first permission reaches.
 */
import { expect, it } from "vitest";
import type { PermissionInfo } from "../../../contract";
import { grantsOf, isGranted } from "./grants";

type Edit = Extract<PermissionInfo, { type: "file_editing" }>;
const edit = (filepath: string, more: Partial<Edit> = {}): Edit => ({
  type: "file_editing",
  filepath,
  action: "edit",
  isExternal: !filepath.startsWith("/app/"),
  ...more,
});

it.each<[allowed: Edit, later: Edit, isAllowed: boolean]>([
  [edit("/app/a.ts"), edit("/app/lib/b.ts"), true],
  [edit("/app/a.ts"), edit("/app/package.json", { startsPrograms: true }), false],
  [edit("/app/a.ts"), edit("/home/me/todo.txt"), false],
  [edit("/home/me/todo.txt"), edit("/home/me/todo.txt"), true],
  [edit("/home/me/todo.txt"), edit("/home/me/letter.txt"), false],
  [edit("/home/me/todo.txt"), edit("/app/a.ts"), false],
])(
  "an edit allowed for good covers the project's files, or one elsewhere (%#)",
  async (allowed, later, isAllowed) => {
    const chat = grantsOf(allowed, { requestId: "1", approved: true, saveToChat: true });
    // Nothing is allowed project-wide, so a true result can only come from the chat grant.
    const project = { allowedCommands: [], allowedDirectories: [], screenshotAllowed: false };
    // The empty surroundings suffice because only bash requests use them.
    expect(await isGranted(later, { project, commands: [], chat } as never, {} as never)).toBe(isAllowed);
  },
);
