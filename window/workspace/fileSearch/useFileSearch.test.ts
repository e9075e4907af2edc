// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { ProjectProvider } from "../../core";
import { useFileBrowserStore } from "../../files";
import { useFileSearch } from "./useFileSearch";

afterEach(() => vi.useRealTimers());

test("finishes while files keep changing, and then repeats the search at most every two seconds", async () => {
  vi.useFakeTimers();
  const host = createFakeTransport();
  let searches = 0;
  // Each answer takes 700 ms, so several file changes fall into a running search.
  host.answer("search-project-text", async () => {
    searches++;
    await new Promise((resolve) => setTimeout(resolve, 700));
    return [];
  });
  // The hook listens on window.hostAPI, so the bridge must be in place before it renders.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const request = { term: "a", mode: "all", isRegex: false, isCaseSensitive: false } as const;
  const { result, unmount } = renderHook(() => useFileSearch(request), {
    wrapper: ({ children }) => ProjectProvider({ projectPath: "/p", children }),
  });
  const pass = async (ms: number, changes: boolean) => {
    for (let passed = 0; passed < ms; passed += 100) {
      // Each new empty array differs from the one before by identity, which is enough to make the
      // results outdated.
      if (changes) act(() => useFileBrowserStore.setState({ directoryTree: [] }));
      await act(() => vi.advanceTimersByTimeAsync(100));
    }
  };
  await pass(1500, true);
  // The search starts at 500 ms and ends at 1200.
  expect([result.current.isLoading, result.current.outcome?.groups, searches]).toEqual([false, [], 1]);
  await pass(4000, true);
  // The second search runs from 3200 to 3900 ms, and the next check at 5900 lies beyond the 5500
  // passed so far.
  expect(searches).toBe(2);
  await pass(10_000, false);
  // Changes made since 3200 ms cause the third search at 5900; later checks find nothing outdated.
  expect(searches).toBe(3);
  unmount();
});
