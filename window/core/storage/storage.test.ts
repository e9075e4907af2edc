// @vitest-environment happy-dom
import { afterEach, expect, test } from "vitest";
import { appStorage } from "./appStorage";
import {
  getProjectStorageItem,
  PROJECT_STORAGE_PREFIX,
  parseProjectStorageKey,
  projectStorageKey,
  removeProjectStorageItem,
  setProjectStorageItem,
} from "./projectStorage";

afterEach(() => localStorage.clear());

test("what is missing or no JSON reads as null", () => {
  localStorage.setItem("app:empty", "");
  localStorage.setItem("app:text", "no json");
  expect(["none", "empty", "text"].map((name) => appStorage.getItem(name))).toEqual([null, null, null]);
});

test("a write that fails leaves the old item in place", () => {
  appStorage.setItem("mode", { wrap: true });
  appStorage.setItem("mode", { size: 1n });
  expect(appStorage.getItem("mode")).toEqual({ wrap: true });
});

test("one project's items are reached by every way of writing its path", () => {
  setProjectStorageItem("C:\\work\\a:b", "draft:1", { text: "hello" });
  expect(getProjectStorageItem("c:/work/a:b/", "draft:1")).toEqual({ text: "hello" });
  expect(getProjectStorageItem("c:/work", "draft:1")).toBeNull();
  removeProjectStorageItem("c:/work/a:b", "draft:1");
  expect(getProjectStorageItem("C:\\work\\a:b", "draft:1")).toBeNull();
});

test("a key can be read back", () => {
  const key = projectStorageKey("/home/me/a:b %", "edited-file:src/x.ts");
  expect(parseProjectStorageKey(key.slice(PROJECT_STORAGE_PREFIX.length))).toEqual({
    projectPath: "/home/me/a:b %",
    key: "edited-file:src/x.ts",
  });
  expect(parseProjectStorageKey("%zz:a")).toBeNull();
});
