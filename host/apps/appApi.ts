/*
 * Gives apps two requests, showing a notification and starting one of their routines, and lets
 * them follow their routines' runs. `ask` picks the request by its type and rejects with a
 * readable reason if it can't be met. Run events take the opposite way: a single subscription to
 * `routines` feeds an emitter, which passes each event on under the name of the app that owns the
 * routine.
 */
import { randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import { isRecord, type RunStatus } from "../../contract";
import type { Routines } from "../routines/openRoutines";
import type { Windows } from "../windows/windows";
import type { AppRoutines } from "./appRoutines";
import type { App } from "./appStore";

export type AppApi = ReturnType<typeof createAppApi>;

export interface RunEvent {
  type: "run";
  routine: string;
  runId: string;
  status: RunStatus;
}

const NOTICE_GAP_MS = 1000;
/**
 * What an app sends is unchecked, so anything but a non-empty string becomes `undefined`, and
 * longer texts are shortened.
 */
const cut = (value: unknown, most: number) =>
  typeof value === "string" && value ? value.slice(0, most) : undefined;

/** Answers requests from an app's page or server. An app can only request what its manifest declares. */
export function createAppApi(
  windows: Pick<Windows, "broadcast">,
  routines: Routines,
  appRoutines: AppRoutines,
) {
  // Keyed by app id, so one app's notifications don't hold up another's.
  const lastNotice = new Map<string, number>();
  // Zero lifts Node's limit, beyond which it warns of a leak. Many listeners at once are normal
  // here.
  const runs = new EventEmitter().setMaxListeners(0);
  routines.onRunSaved(({ id: runId, routine_id, label, status }) => {
    // The saved run names only its routine, so the owner is looked up among all routines.
    const appId = routines.all().find(({ routine }) => routine.id === routine_id)?.routine.app_id;
    runs.emit(`app:${appId}`, { type: "run", routine: label, runId, status } satisfies RunEvent);
  });

  function notify({ id: appId, manifest }: App, message: Record<string, unknown>): void {
    if (!manifest.detail.capabilities.notifications)
      throw new Error('The app doesn\'t declare "notifications".');
    const title = cut(message.title, 200);
    if (!title) throw new Error("A notification needs a title.");
    if (Date.now() - (lastNotice.get(appId) ?? 0) < NOTICE_GAP_MS)
      throw new Error("At most one notification a second.");
    // Set only once a notification has passed every check, so refused ones don't prolong the wait.
    // After one at 0 ms, another at 600 ms is refused and one at 1000 ms goes through.
    lastNotice.set(appId, Date.now());
    const [body, path] = [cut(message.body, 1000), cut(message.path, 2000)];
    windows.broadcast("apps:notify", {
      id: randomUUID(),
      appId,
      appName: manifest.name,
      title,
      body,
      path,
      shownAs: "in-app",
    });
  }

  async function run(app: App, name: unknown): Promise<void> {
    // Searching only the app's own routines keeps it from starting those of others by name.
    const routine = appRoutines.of(app.id).find((one) => one.name === name);
    if (!routine) throw new Error(`The app has no routine ${JSON.stringify(name)}.`);
    if (!routine.enabled) throw new Error("This routine is paused.");
    const result = await routines.runNow(routine.id, app.dataDir);
    if (!result.started) throw new Error(`The routine didn't start: ${result.reason}.`);
  }

  return {
    async ask(app: App, type: unknown, message: unknown): Promise<void> {
      const fields = isRecord(message) ? message : {};
      if (type === "notify") return notify(app, fields);
      if (type === "run") return run(app, fields.routine);
      throw new Error(`There is no request ${JSON.stringify(type)}.`);
    },
    /**
     * An app can have routines: tasks that an agent does at set times. This calls `listener` whenever a run of one of
     * them changes its status. Returns a function that ends this.
     */
    followRuns({ id, manifest }: App, listener: (event: RunEvent) => void): () => void {
      if (manifest.detail.capabilities.events.length === 0)
        throw new Error('The app doesn\'t declare "events".');
      runs.on(`app:${id}`, listener);
      // `off` needs the same name and the same function that `on` was given.
      return () => runs.off(`app:${id}`, listener);
    },
  };
}
