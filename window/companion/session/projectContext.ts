/*
 * Asks the host what it knows about a project and reduces the manifests found to their names,
 * waiting five seconds at most.
 */
import type { CompanionProjectContext } from "../../../contract";
import { invokeIpc } from "../../core";

const WAIT_MS = 5000;

/** Contains only the root if the host doesn't respond in time. */
export async function getCompanionProjectContext(projectRoot: string): Promise<CompanionProjectContext> {
  // A rejected call and a timeout both give undefined here.
  const answer = await Promise.race([
    invokeIpc("companion:get-project-context", { projectRoot }).catch(() => undefined),
    new Promise<undefined>((resolve) => setTimeout(resolve, WAIT_MS)),
  ]);
  const found = answer?.data;
  return found ? { projectRoot, ...found, manifests: Object.keys(found.manifests) } : { projectRoot };
}
