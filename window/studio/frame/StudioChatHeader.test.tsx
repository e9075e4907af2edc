// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, it } from "vitest";
import type { Routine, StudioProject } from "../../../contract";
import { type Tab, TabProvider } from "../../chat";
import { ProjectProvider } from "../../core";
import { useRoutinesStore } from "../../routines";
import { useStudioProjectsStore } from "../store/studioProjectsStore";
import { StudioChatHeader } from "./StudioChatHeader";

// Removes the header after each case, since `getByTestId` fails if it finds more than one match.
afterEach(cleanup);

// The cases are a known project, the folder for loose chats, a folder that is no studio project,
// and a routine without a target, which gets the window's own project.
it.each([
  ["/studio/Pond", "Pond"],
  ["/studio/.loose", "Chats"],
  ["/code/app", "Projects"],
  [null, "Garden"],
])("names the project in which a routine works: %s as %s", (target_project, shown) => {
  const projects = ["Garden", "Pond"].map((name) => ({ name, path: `/studio/${name}` }) as StudioProject);
  useStudioProjectsStore.setState({ projects, looseRoot: "/studio/.loose" });
  const routine = { id: "r", name: "Water it", target_project } as Routine;
  // The detail view with this id makes the header look up the routine and use its
  // `target_project`.
  useRoutinesStore.setState({ routines: [routine], view: { kind: "detail", routineId: "r" } });
  const tab = { id: "t", type: "routines", title: "" } as Tab;
  render(
    <ProjectProvider projectPath="/studio/Garden">
      <TabProvider currentPath="/studio/Garden">
        <StudioChatHeader tab={tab} />
      </TabProvider>
    </ProjectProvider>,
  );
  expect(screen.getByTestId("studio-header-project").textContent).toBe(shown);
});
