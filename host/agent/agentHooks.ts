import type { HookPayload } from "../../contract";
import type { Project } from "../storage/knownProjects";

export interface AgentHooks {
  /** runs the user's hooks for this event and returns the text that they add for the model, or "" */
  run(payload: HookPayload, project: Project | undefined, signal?: AbortSignal): Promise<string>;
  /**
   * Returns the scripts that the user's hooks run. An agent that wants to change one of them needs the same consent as
   * for running a command.
   */
  filesThatRun(project: Project): string[];
}
