// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import "../../i18n";
import { ignoreStrayClicks } from "../../kit";
import { FolderPicker } from "./FolderPicker";

afterEach(cleanup);

/**
 * Joins with a slash: `inside("/home", "work")` has the path "/home/work".
 */
const inside = (folder: string, name: string) => ({ name, path: `${folder}/${name}` });

test("a double click on a folder opens that folder, and nothing in it", async () => {
  // The buttons of folders have no check of the click count themselves. This listener must be in
  // place for the second click of a double click to be dropped.
  ignoreStrayClicks();
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // Every folder contains another "work" and "notes.txt", so after the first click a new entry
  // lies where the old one was. If the second click got through, it would open "/home/work/work".
  host.answer("folder-picker:list", (path = "/home") => ({
    path,
    parent: null,
    folders: [inside(path, "work")],
    files: [inside(path, "notes.txt")],
    truncated: false,
  }));
  const onPick = vi.fn();
  const files = { several: false };
  render(<FolderPicker files={files} onPick={onPick} onCancel={() => {}} />);
  const shown = () => (screen.getByRole("textbox") as HTMLInputElement).value;

  fireEvent.click(await screen.findByText("work"), { detail: 1 });
  // The second click must hit the new list, so the test first waits until the answer has changed
  // the path field.
  await expect.poll(shown).toBe("/home/work");
  fireEvent.click(screen.getByText("work"), { detail: 2 });
  fireEvent.click(screen.getByText("notes.txt"), { detail: 2 });
  // The two messages are the request for the start folder and the one for "/home/work". A third
  // would mean that a stray click had opened a folder.
  expect([shown(), host.sent.length]).toEqual(["/home/work", 2]);
  expect(onPick).not.toHaveBeenCalled();

  fireEvent.click(screen.getByText("notes.txt"), { detail: 1 });
  fireEvent.click(screen.getByText("notes.txt"), { detail: 2 });
  // The outer array holds the calls, the next one the arguments of a call, and the inner one the
  // picked paths.
  expect(onPick.mock.calls).toEqual([[["/home/work/notes.txt"]]]);
});

test("a click with Shift chooses all files from the last chosen one", async () => {
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const files = ["a", "b", "c", "d"].map((name) => inside("/home", name));
  host.answer("folder-picker:list", () => ({
    path: "/home",
    parent: null,
    folders: [],
    files,
    truncated: false,
  }));
  const onPick = vi.fn();
  render(<FolderPicker files={{ several: true }} onPick={onPick} onCancel={() => {}} />);
  fireEvent.click(await screen.findByText("c"));
  fireEvent.click(screen.getByText("a"), { shiftKey: true });
  fireEvent.click(screen.getByText("Choose"));
  // "c" is at index 2 and "a" at index 0, so the range is "a", "b", "c". "c" was chosen before and
  // keeps its first place, and "d" lies outside the range.
  await expect.poll(() => onPick.mock.calls).toEqual([[["/home/c", "/home/a", "/home/b"]]]);
});
