// @vitest-environment happy-dom
import { act, render } from "@testing-library/react";
import { beforeEach, expect, it } from "vitest";
import { getProjectStoreState, ProjectProvider } from "../../core";
import { studioForRoomsBelow } from "./forRoomsBelow";
import { useStudioProjectsStore } from "./studioProjectsStore";

// The switch reads and writes the session storage, which would otherwise carry paths from one case
// to the next.
beforeEach(() => sessionStorage.clear());

// The loose folder is closed on the way to the code layout, whereas a real project stays open
// there.
it.each([
  ["/studio/.loose", null],
  ["/studio/Garden", "/studio/Garden"],
])("from %s the studio is left for the project %s when no other is remembered", (shown, left) => {
  useStudioProjectsStore.setState({ looseRoot: "/studio/.loose" });
  // Supplies the window's project, which the switch reads and changes.
  render(<ProjectProvider projectPath={shown}>{null}</ProjectProvider>);
  act(() => studioForRoomsBelow.applyWorkspaceModeSwitch("code", "studio"));
  expect(getProjectStoreState()?.currentProjectPath).toBe(left);
});
