import type { StudioProject } from "../../contract";
import { createNeeds } from "../core";

export interface RoutinesNeeds {
  /** a studio project that isn't archived */
  isStudioProject(path: string): boolean;
  /** the name that the user gave a studio project, which can differ from its folder's */
  studioProjectName(path: string): string | undefined;
  useStudioProjects(): StudioProject[];
  /** shows a studio project's page */
  openProjectPage(path: string): void;
}

export const { needs, connect: connectRoutines } = createNeeds<RoutinesNeeds>("routines");
