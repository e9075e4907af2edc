import { isRecord } from "../../../contract";
import { getStoreApi } from "../settings/host";
import { projectName } from "../storage/projectStorage";
import { getProjectStoreState } from "./currentProject";

// The host stores the project descriptions that users write, since routines run on a page in another browser,
// which doesn't share the windows' local storage.
const KEY = "projectDescriptions";

function descriptionOf(projectPath: string, stored: unknown): string | undefined {
  const text = isRecord(stored) ? stored[projectName(projectPath)] : undefined;
  return typeof text === "string" ? text : undefined;
}

export const readKeptDescription = async (projectPath: string): Promise<string | undefined> =>
  descriptionOf(
    projectPath,
    await getStoreApi()
      ?.get(KEY)
      .catch(() => undefined),
  );

/** Uses a single call, which is still sent when the page is closing. */
export const keepDescription = (projectPath: string, text: string): void =>
  void getStoreApi()
    ?.merge(KEY, { [projectName(projectPath)]: text })
    .catch(() => {});

export async function moveDescription(from: string, to: string): Promise<void> {
  const [text, present] = await Promise.all([from, to].map(readKeptDescription));
  if (text !== undefined && present === undefined) keepDescription(to, text);
}

/** Takes over the open project's description when another window has changed it. */
export function followDescriptions(stored: unknown): void {
  const project = getProjectStoreState();
  if (!project?.currentProjectPath) return;
  const text = descriptionOf(project.currentProjectPath, stored);
  if (text !== undefined) project.setProjectDescription(text);
}
