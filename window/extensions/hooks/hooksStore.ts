/*
 * Mirrors the stored hooks in a zustand store and writes edits back. Global hooks are one key of a
 * shared config record, while project hooks go through their own host API. Every edit passes
 * through `change`, which waits for earlier writes, reads the list afresh, writes it, and only
 * then updates the store.
 */
import { create } from "zustand";
import { HOOKS_CONFIG, type Hook, type HookScope, hooksIn, hooksToStore, isRecord } from "../../../contract";
import { getHostErrorMessage } from "../../core";

interface HooksState {
  globalHooks: Hook[];
  /** the hooks of the project that was loaded last */
  projectHooks: Hook[];
  error: string | null;
}

export const useHooksStore = create<HooksState>()(() => ({ globalHooks: [], projectHooks: [], error: null }));

/**
 * The project whose hooks the store shows, set before reading starts so that `show` can recognise
 * late results.
 */
let loadedProject: string | undefined;
/**
 * The tail of the write queue. It must never reject, or later edits would not run.
 */
let writing: Promise<unknown> = Promise.resolve();

async function readGlobal(): Promise<Record<string, unknown>> {
  const config = await window.storeAPI.get(HOOKS_CONFIG);
  return isRecord(config) ? config : {};
}

async function read(scope: HookScope, project: string | undefined): Promise<Hook[]> {
  if (scope === "project") return (project && (await window.hooksAPI.getProjectHooks(project))) || [];
  return hooksIn((await readGlobal()).globalHooks);
}

function show(scope: HookScope, project: string | undefined, hooks: Hook[]): void {
  // Drops the result of a slow read or write for a project that the user has since left.
  if (scope === "global" || project === loadedProject) useHooksStore.setState({ [`${scope}Hooks`]: hooks });
}

export async function loadHooks(project: string | undefined): Promise<void> {
  // Clears the old project's hooks at once, but leaves them in place when the same project is
  // reloaded.
  useHooksStore.setState({ error: null, ...(project !== loadedProject && { projectHooks: [] }) });
  loadedProject = project;
  try {
    // Global hooks come first, so they are already shown if reading the project's hooks fails.
    for (const scope of ["global", "project"] as const) show(scope, project, await read(scope, project));
  } catch (error) {
    useHooksStore.setState({ error: getHostErrorMessage(error) });
  }
}

/**
 * Reloads the list before changing it, because the whole list is written and another window may have changed it.
 * Rejects on failure.
 */
function change(
  scope: HookScope,
  project: string | undefined,
  edit: (hooks: Hook[]) => Hook[],
): Promise<void> {
  const done = writing.then(async () => {
    const hooks = edit(await read(scope, project));
    if (scope === "global") {
      const config = await readGlobal();
      // Keeps the config's other keys. The raw stored list is passed along so that entries which
      // aren't valid hooks survive the write.
      await window.storeAPI.set(HOOKS_CONFIG, {
        ...config,
        globalHooks: hooksToStore(hooks, config.globalHooks),
      });
    } else if (project) await window.hooksAPI.setProjectHooks(project, hooks);
    else return;
    // Reached only after a successful write, so the store doesn't show a hook that wasn't saved.
    show(scope, project, hooks);
  });
  // The queue swallows the failure and goes on, while the caller still gets the rejection through
  // `done`.
  writing = done.catch(() => {});
  return done;
}

/**
 * A hook with a known id is replaced in place, and a new one goes to the end.
 */
export const saveHook = (scope: HookScope, hook: Hook, project?: string) =>
  change(scope, project, (hooks) =>
    hooks.some(({ id }) => id === hook.id)
      ? hooks.map((other) => (other.id === hook.id ? hook : other))
      : [...hooks, hook],
  );

export const deleteHook = (scope: HookScope, id: string, project?: string) =>
  change(scope, project, (hooks) => hooks.filter((hook) => hook.id !== id));
