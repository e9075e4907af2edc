import { mkdir } from "node:fs/promises";
import { createQueues } from "../async/inOrder";
import type { Routines } from "../routines/openRoutines";
import type { AppStore } from "./appStore";

export type AppRoutines = ReturnType<typeof createAppRoutines>;

export function createAppRoutines(store: AppStore, routines: Routines) {
  const inOrder = createQueues();
  const of = (appId: string) =>
    routines.all().flatMap(({ routine }) => (routine.app_id === appId ? routine : []));
  const drop = (id: string) => routines.remove(id, { byItsApp: true });
  return {
    of,
    switchesOf: (appId: string) =>
      Object.fromEntries(of(appId).map(({ name, enabled }) => [name, enabled === 1])),
    removeAll: (appId: string) => Promise.all(of(appId).map(({ id }) => drop(id))),

    /**
     * An app's manifest can declare routines: tasks that an agent does at set times. This creates, changes and removes
     * the app's routines so that they match the manifest. A routine whose name stays the same keeps the record of its
     * runs. `switches` tells which routines were switched on before the app was uninstalled.
     */
    follow: (appId: string, switches: Record<string, boolean> = {}) =>
      inOrder(appId, async () => {
        const app = store.get(appId);
        const wanted = app?.manifest.routines ?? [];
        for (const { id, name } of of(appId)) if (!wanted.some((one) => one.name === name)) await drop(id);
        if (!app || wanted.length === 0) return;
        await mkdir(app.dataDir, { recursive: true });
        for (const declared of wanted) {
          const input = { ...declared, targetProject: app.dataDir };
          const known = of(appId).find(({ name }) => name === input.name);
          if (known) {
            const {
              model_preset: modelPreset,
              notifications_json: notificationsJson,
              behavior_json: behaviorJson,
            } = known;
            // Nobody asks the user when the manifest of an app in `apps/local/` changes. So a routine is
            // switched off when it gets the right to do everything, or when it has this right and gets new
            // instructions.
            const hasNewRights = known.permission_mode !== "all" || known.instructions !== input.instructions;
            if (app.isLocal && input.permissionMode === "all" && hasNewRights)
              await routines.setEnabled(known.id, false);
            await routines.update(known.id, { ...input, modelPreset, notificationsJson, behaviorJson });
            continue;
          }
          const { id } = await routines.create(input, appId);
          // The user hasn't agreed to the routines of an app in `apps/local/`, since it was never installed.
          if (app.isLocal || switches[input.name] === false) await routines.setEnabled(id, false);
        }
      }),
  };
}
