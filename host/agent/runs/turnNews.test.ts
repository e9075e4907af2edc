/*
 * Changes a chat's permission mode between calls of one news function, with no tasks or reviewed
 * files, to see which changes are told.
 */
import { expect, it } from "vitest";
import { PermissionMode } from "../../../contract";
import { createTurnNews } from "./turnNews";

it("tells once that the user has allowed or forbidden writing while the turn runs", async () => {
  let mode: PermissionMode = PermissionMode.ReadOnly;
  const needs = {
    notifications: { drain: () => [], told: () => {} },
    fileChanges: { takeNews: async () => [] },
  };
  const newsOf = createTurnNews(needs as never);
  // The mode is noted here already, so the first call compares read-only with read-only.
  const news = newsOf({ chatId: "chat", token: "turn", paths: { label: String }, mode: () => mode } as never);
  const after = (chosen: PermissionMode) => {
    mode = chosen;
    return news();
  };
  expect(await after(PermissionMode.ReadOnly)).toBe("");
  expect(await after(PermissionMode.EverythingYes)).toMatch(/lets you write files/);
  // Only being read-only or not is compared: false before, false now, so no news.
  expect(await after(PermissionMode.ConfirmAll)).toBe("");
  expect(await after(PermissionMode.ReadOnly)).toMatch(/changed it: you can read, but neither write/);
});
