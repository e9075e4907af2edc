/** The folder bound to this window, if it's still there; the first window falls back on the last closed one. */
export async function findWindowProject(): Promise<string | null> {
  try {
    const { getWindowProject, directoryExists, isFirstWindow, getLastClosedProject } = window.hostAPI;
    const bound = await getWindowProject();
    if (bound && (await directoryExists(bound).catch(() => true)) !== false) return bound;
    return ((await isFirstWindow()) && (await getLastClosedProject())) || null;
  } catch {
    return null;
  }
}
