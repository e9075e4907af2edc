import type { HookPayload } from "../../contract";
import type { Project } from "../storage/knownProjects";

/** What an agent asks of the user's hooks. */
export interface AgentHooks {
  /** what the hooks of this event add for the model, or "" */
  run(payload: HookPayload, project: Project | undefined, signal?: AbortSignal): Promise<string>;
  /** the scripts that the active hooks run */
  filesThatRun(project: Project): string[];
}
