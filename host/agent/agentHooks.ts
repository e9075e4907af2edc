import type { HookPayload } from "../../contract";
import type { Project } from "../storage/knownProjects";

export interface AgentHooks {
  /** runs the hooks of this event and returns the text that they add for the model, or "" */
  run(payload: HookPayload, project: Project | undefined, signal?: AbortSignal): Promise<string>;
  /** the scripts that the active hooks run; writing one of them needs the same consent as a command */
  filesThatRun(project: Project): string[];
}
