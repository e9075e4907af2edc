// @vitest-environment happy-dom
import { act, render } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { getProjectStoreState, subscribeToProjectStoreChanges } from "./currentProject";
import { ProjectProvider, useCurrentProjectPath } from "./ProjectProvider";
import { promoteRecentProject } from "./recentProjects";

/**
 * The tests share these mocks, and recorded calls aren't cleared in between.
 */
const bridge = {
  hostAPI: {
    platform: "linux",
    saveWindowProject: vi.fn(async () => {}),
    clearWindowProject: vi.fn(async () => {}),
    project: { getGitStatus: vi.fn(async (_project: string): Promise<unknown> => ({ hasGitFolder: true })) },
  },
  storeAPI: { get: vi.fn(async () => undefined), set: vi.fn(async () => {}) },
};
beforeEach(() => void Object.assign(window, bridge));
// A description is stored by project path, so one left behind could turn up in a later test that
// opens the same path.
afterEach(() => localStorage.clear());

/**
 * Looks up the store at each call, since a new provider or another `projectPath` replaces it.
 * Before the first render it would be null, which the cast hides.
 */
const project = () => getProjectStoreState() as NonNullable<ReturnType<typeof getProjectStoreState>>;
const Path = () => <p>{useCurrentProjectPath()}</p>;
const show = (path: string | null) => (
  <ProjectProvider projectPath={path}>
    <Path />
  </ProjectProvider>
);

test("opening another project binds the window to it and brings its own values", async () => {
  const view = render(show("/a/"));
  await act(async () => {
    // The path folds to "/c", so the description below is stored for "/c" and is found again when
    // that path is opened later.
    project().setCurrentPath("/b/../c");
    project().setProjectDescription("the third");
    project().setCurrentPath("/d");
  });
  expect(view.container.textContent).toBe("/d");
  // Nothing is stored for "/d", so the description falls back to "" instead of keeping the text of
  // "/c".
  expect(project().projectDescription).toBe("");
  expect(bridge.hostAPI.saveWindowProject).toHaveBeenLastCalledWith("/d");
  // There is one entry although two projects were opened: the mocked `get` answers undefined each
  // time, so the second write doesn't see the first.
  expect(bridge.storeAPI.set).toHaveBeenLastCalledWith("recentProjects", [
    { path: "/d", lastOpened: expect.any(Number) },
  ]);
  act(() => project().setCurrentPath("/c"));
  expect(project().projectDescription).toBe("the third");
  act(() => project().setCurrentPath(null));
  expect(project()).toMatchObject({ currentProjectPath: null, projectDescription: "", gitStatus: null });
  expect(bridge.hostAPI.clearWindowProject).toHaveBeenCalled();
  view.unmount();
});

test("git is asked about each project that is opened, and a late answer doesn't reach the next", async () => {
  const view = render(show(null));
  let answer: (status: unknown) => void = () => {};
  // Holds back the answer for "/slow" alone. The call for "/next" gets the default answer again.
  bridge.hostAPI.project.getGitStatus.mockImplementationOnce(
    () => new Promise((resolve) => (answer = resolve)),
  );
  act(() => project().setCurrentPath("/slow"));
  await act(async () => project().setCurrentPath("/next"));
  // "/next" is open by now, so this answer must be dropped. Otherwise `remoteOrigin` would appear
  // in the comparison below.
  await act(async () => answer({ hasGitFolder: true, remoteOrigin: "slow.git" }));
  expect(bridge.hostAPI.project.getGitStatus).toHaveBeenLastCalledWith("/next");
  expect(project().gitStatus).toEqual({ hasGitFolder: true });
  // No read is pending any more, so this call asks the host again instead of sharing an earlier
  // promise.
  bridge.hostAPI.project.getGitStatus.mockRejectedValueOnce(new Error("no git"));
  await project().fetchGitStatus();
  expect(project().gitStatus).toMatchObject({ hasGitFolder: false, gitCliInstalled: false });
  view.unmount();
});

test("a store is announced when its project differs from the last one", () => {
  const heard: unknown[] = [];
  const unsubscribe = subscribeToProjectStoreChanges((state) => heard.push(state.currentProjectPath));
  const view = render(show("/one"));
  view.rerender(show("/one"));
  view.rerender(show("/two"));
  // The string differs, so a new store is created, but its path is "/two" again and the listener
  // isn't called.
  view.rerender(show("/two/"));
  expect(heard).toEqual(["/one", "/two"]);
  unsubscribe();
  view.unmount();
});

test("the project's store is only there inside its provider", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect(() => render(<Path />)).toThrow("useProjectStore must be inside <ProjectProvider>");
});

test("recent projects stand once each, newest first, at most twenty", () => {
  // Of these 29 entries, "/odd" is dropped for its text time, the old "/new" gives way to the
  // promoted one, and the two spellings of one folder become one. That leaves 26 behind "/new", of
  // which 19 fit.
  const list = [
    { path: "c:/work/a", lastOpened: 9 },
    { path: "C:\\work\\a", lastOpened: 8 },
    { path: "/new", lastOpened: 7 },
    { path: "/odd", lastOpened: "6" },
    ...Array.from({ length: 25 }, (_, index) => ({ path: `/p${index}`, lastOpened: 5, pinned: true })),
  ];
  const recent = promoteRecentProject(list, "/new", 10);
  expect(recent).toHaveLength(20);
  expect(recent.slice(0, 3)).toEqual([
    { path: "/new", lastOpened: 10 },
    { path: "C:\\work\\a", lastOpened: 9 },
    { path: "/p0", lastOpened: 5, pinned: true },
  ]);
  expect(promoteRecentProject("broken", "/new", 1)).toEqual([{ path: "/new", lastOpened: 1 }]);
});
