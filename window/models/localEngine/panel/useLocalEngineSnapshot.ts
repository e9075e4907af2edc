import { useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { LocalEngineSnapshot } from "../../../../contract";
import { getHostErrorMessage, LogCategory, logger } from "../../../core";
import { useLocalEngineStore } from "../localEngineStore";
import { takeEngine } from "../takeEngine";

type Api = NonNullable<Window["localLlmAPI"]>;
/** What events have reported since the last snapshot was requested. */
type Overlay = Partial<Pick<LocalEngineSnapshot, "install" | "engine" | "prewarm">>;

interface PanelState {
  answered?: LocalEngineSnapshot;
  overlay: Overlay;
  error?: string;
}

export type LocalEngineCommands = ReturnType<typeof openPanel>["commands"];

/** The state of the local engine for one panel, with the panel's commands. */
export function useLocalEngineSnapshot(api: Api) {
  const [panel] = useState(() => openPanel(api));
  useEffect(() => panel.follow(), [panel]);
  const { answered, overlay, error } = useStore(panel.store);
  const snapshot = useMemo(() => answered && { ...answered, ...overlay }, [answered, overlay]);
  return { snapshot, error, commands: panel.commands };
}

function openPanel(api: Api) {
  const store = createStore<PanelState>(() => ({ overlay: {} }));
  const lay = (newer: Overlay) => store.setState(({ overlay }) => ({ overlay: { ...overlay, ...newer } }));

  async function run(name: string, command: () => Promise<unknown>): Promise<boolean> {
    try {
      await command();
      return true;
    } catch (failure) {
      const error = getHostErrorMessage(failure);
      logger.warn(LogCategory.RENDERER, `[local-llm] ${name} failed: {}`, error);
      store.setState({ error });
      return false;
    }
  }
  const runAfresh: typeof run = (name, command) => {
    store.setState({ error: undefined });
    return run(name, command);
  };

  /** Events that arrive during the request are newer than its result. */
  const refresh = () =>
    run("refresh", async () => {
      const before = store.getState().overlay;
      const answered = await api.getState();
      // The result can include files that the user has put into the folder; the model picker offers them too.
      useLocalEngineStore.setState({ installed: answered.installed });
      const newer = Object.entries(store.getState().overlay).filter(
        ([name, record]) => record !== before[name as keyof Overlay],
      );
      store.setState({ answered, overlay: Object.fromEntries(newer) });
    });

  return {
    store,
    follow() {
      void refresh();
      const stops = [
        api.onProgress((install) => {
          lay({ install });
          // Needed for installs that this panel didn't start.
          if (["idle", "ready", "failed"].includes(install.phase)) void refresh();
        }),
        api.onEngineState((engine) => lay({ engine })),
        api.onPrewarmState((prewarm) => lay({ prewarm })),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
    commands: {
      /**
       * starts a model, after a download if needed; without an id, the host takes the one that it recommends
       */
      async install(modelId?: string) {
        const install = async () => lay({ install: await api.install(modelId, true) });
        if (await runAfresh("install", () => takeEngine(install))) await refresh();
      },
      async uninstall(modelId: string) {
        const isServed = modelId === useLocalEngineStore.getState().engine?.modelId;
        const uninstall = () => api.uninstall(modelId, true);
        if (await runAfresh("uninstall", () => (isServed ? takeEngine(uninstall) : uninstall())))
          await refresh();
      },
      cancel: () => run("cancel", () => api.cancel()),
      stopEngine: () => run("stopEngine", () => takeEngine(() => api.stopEngine(true))),
      rewarm: () => runAfresh("rewarm", async () => lay({ prewarm: await api.rewarm() })),
    },
  };
}
