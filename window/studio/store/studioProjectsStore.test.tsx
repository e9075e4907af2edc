// @vitest-environment happy-dom
import { render } from "@testing-library/react";
import { expect, it } from "vitest";
import type { StudioProject } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { getProjectStoreState, ProjectProvider } from "../../core";
import { useStudioProjectsStore } from "./studioProjectsStore";

/**
 * The store recognises a project by its path and `madeAt` together.
 */
const GARDEN = { path: "/studio/Garden", madeAt: 1 } as StudioProject;

// In both cases the old path is missing from the host's list, and only the window's own project
// tells a rename from a deletion.
it.each([
  ["stays open until the page is loaded anew if its folder was renamed", "/studio/Fields", GARDEN.path],
  ["is left if it was deleted", GARDEN.path, null],
])("the window's project %s", async (_what, folder, shown) => {
  const host = createFakeTransport();
  // Another folder than the one shown means a rename, so the path stays; the same folder means
  // that the project was deleted.
  host.answer("window:get-project", () => folder);
  host.answer("studio:list-projects", () => (folder === GARDEN.path ? [] : [{ ...GARDEN, path: folder }]));
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  render(<ProjectProvider projectPath={GARDEN.path}>{null}</ProjectProvider>);
  // Must come before the refresh, which finds missing projects by comparing the host's list with
  // the stored one.
  useStudioProjectsStore.setState({ projects: [GARDEN] });
  await useStudioProjectsStore.getState().refresh();
  expect(getProjectStoreState()?.currentProjectPath).toBe(shown);
});
