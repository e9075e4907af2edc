import { settleProject, tellProjectGone } from "../../core";

/** The folder bound to this window, if it's still there; the first window falls back on the last closed one. */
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
