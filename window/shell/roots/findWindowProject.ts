import { settleProject, tellProjectGone } from "../../core";

/**
 * Returns this window's project if its folder still exists. The first window falls back to the project that was closed
 * last.
 */
export async function findWindowProject(): Promise<string | null> {
  try {
    const { getWindowProject, directoryExists, isFirstWindow, getLastClosedProject } = window.hostAPI;
    const bound = await getWindowProject();
    if (bound) {
      const isThere = directoryExists(bound).catch(() => true);
      const project = await settleProject(bound);
      if (!project || (await isThere) !== false) return project;
      tellProjectGone(bound);
    }
    const last = (await isFirstWindow()) && (await getLastClosedProject());
    return last ? await settleProject(last) : null;
  } catch {
    return null;
  }
}
