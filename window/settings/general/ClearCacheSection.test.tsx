// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { appStorage, projectStorageKey, setProjectStorageItem } from "../../core";
import { ClearCacheSection } from "./ClearCacheSection";

// Starts with five keys: three that must stay, plus "layout" and the app-wide "recent", which must
// go.
it("clears once that is confirmed, and keeps what is saved nowhere else", () => {
  const kept = ["dbSettings", "draft:chat-1", "edited-file:src/a.ts"];
  for (const key of [...kept, "layout"]) setProjectStorageItem("C:/work", key, "text");
  appStorage.setItem("recent", ["a"]);
  render(<ClearCacheSection />);

  fireEvent.click(screen.getByRole("button", { name: "Clear Cache" }));
  // Opening the dialog alone must delete nothing.
  expect(localStorage).toHaveLength(5);
  // The dialog's button has the same name as the section's, so the second match is the one that
  // confirms.
  fireEvent.click(screen.getAllByRole("button", { name: "Clear Cache", hidden: true })[1]);
  // The names in kept are already in sorted order, as this comparison needs.
  expect(Object.keys(localStorage).sort()).toEqual(kept.map((key) => projectStorageKey("C:/work", key)));
});
