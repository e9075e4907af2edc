// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { appStorage } from "./appStorage";
import {
  getProjectStorageItem,
  moveChatStorage,
  PROJECT_STORAGE_PREFIX,
  parseProjectStorageKey,
  projectStorageKey,
  removeChatStorage,
  removeProjectStorageItem,
  setProjectStorageItem,
} from "./projectStorage";

// The tests share one localStorage, so what one of them stores would otherwise show up in the
// next.
afterEach(() => localStorage.clear());

test("what is missing or no JSON reads as null", () => {
  // An empty text is no valid JSON either, so this tests a failed parse, while "none" tests a key
  // that doesn't exist.
  localStorage.setItem("app:empty", "");
  localStorage.setItem("app:text", "no json");
  expect(["none", "empty", "text"].map((name) => appStorage.getItem(name))).toEqual([null, null, null]);
});

test("a write that fails leaves the old item in place", () => {
  appStorage.setItem("mode", { wrap: true });
  // JSON has no form for a BigInt, and `JSON.stringify` throws on `1n`, so nothing gets as far as
  // the storage.
  appStorage.setItem("mode", { size: 1n });
  expect(appStorage.getItem("mode")).toEqual({ wrap: true });
});

test("drawings make room when storage is full", () => {
  // Only the first name starts with the prefix that `writeLocalStorage` clears. The other two must
  // survive.
  for (const name of ["app:mermaid_svg_a-dark", "app:mermaid_view_a-dark", "prompt"])
    localStorage.setItem(name, '"kept"');
  const storage = localStorage;
  // Acts as a full storage for as long as the drawing exists: the first try throws, and the retry
  // after the removal succeeds.
  const setItem = (key: string, text: string) => {
    if (storage.getItem("app:mermaid_svg_a-dark")) throw new DOMException("full", "QuotaExceededError");
    storage.setItem(key, text);
  };
  vi.stubGlobal(
    "localStorage",
    new Proxy(storage, { get: (_, name) => (name === "setItem" ? setItem : Reflect.get(storage, name)) }),
  );
  setProjectStorageItem("/home/me", "draft:1", "hello");
  vi.unstubAllGlobals();
  expect(getProjectStorageItem("/home/me", "draft:1")).toBe("hello");
  expect(Object.keys(localStorage).sort()).toEqual([
    "app:mermaid_view_a-dark",
    projectStorageKey("/home/me", "draft:1"),
    "prompt",
  ]);
});

test("one project's items are reached by every way of writing its path", () => {
  // The spellings differ in slashes, the drive letter's case and the slash at the end. The colon
  // in the folder's name must not be taken for the end of the project.
  setProjectStorageItem("C:\\work\\a:b", "draft:1", { text: "hello" });
  expect(getProjectStorageItem("c:/work/a:b/", "draft:1")).toEqual({ text: "hello" });
  expect(getProjectStorageItem("c:/work", "draft:1")).toBeNull();
  removeProjectStorageItem("c:/work/a:b", "draft:1");
  expect(getProjectStorageItem("C:\\work\\a:b", "draft:1")).toBeNull();
});

test("a chat takes its own items along to another project, and leaves none when it's deleted", () => {
  // "draft:11" ends with "1" but not with ":1", so it belongs to another chat and has to stay.
  for (const key of ["draft:1", "workflowMode:1", "draft:11"]) setProjectStorageItem("/from", key, key);
  moveChatStorage("/from", "/to", "1");
  const items = (project: string) =>
    ["draft:1", "workflowMode:1", "draft:11"].map((key) => getProjectStorageItem(project, key));
  expect(items("/to")).toEqual(["draft:1", "workflowMode:1", null]);
  expect(items("/from")).toEqual([null, null, "draft:11"]);
  removeChatStorage("/to", "1");
  expect(items("/to")).toEqual([null, null, null]);
});

test("a key can be read back", () => {
  const key = projectStorageKey("/home/me/a:b %", "edited-file:src/x.ts");
  expect(parseProjectStorageKey(key.slice(PROJECT_STORAGE_PREFIX.length))).toEqual({
    projectPath: "/home/me/a:b %",
    key: "edited-file:src/x.ts",
  });
  // "%zz" is no valid escape, so `decodeURIComponent` throws and the parser answers null.
  expect(parseProjectStorageKey("%zz:a")).toBeNull();
});
