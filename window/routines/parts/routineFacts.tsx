import { useMemo } from "react";
import type { Routine } from "../../../contract";
import { useGlobalStore, useProviders } from "../../core";
import { useTranslation } from "../../i18n";
import { AppIcon, Chip } from "../../kit";
import { useNotificationQueueStore } from "../../notices";
import { isAppManagedRoutine, useAppsList } from "../apps/appsCache";
import { useRoutinesStore } from "../stores/routinesStore";
import { modelPresetJsonLabel, modelPresetLabel, runNowRefusalText } from "../texts/labels";
import { defaultModel } from "./defaultModel";

/** The app that created a routine. */
export interface ManagingApp {
  name: string | undefined;
  /** the app is no longer installed */
  isGone: boolean;
}

export type FactsOf = (routine: Routine) => { model: string | null; app: ManagingApp | null };

/** Returns a function for what a routine's record doesn't contain: the name of its model, and its app. */
export function useRoutineFacts(): FactsOf {
  const providers = useProviders();
  const defaultLabel = useGlobalStore(({ providers }) => modelPresetLabel(defaultModel(), providers));
  const { apps, loaded } = useAppsList();
  return useMemo(
    () => (routine) => {
      const app = apps.find(({ id }) => id === routine.app_id);
      return {
        model: modelPresetJsonLabel(routine.model_preset, providers) ?? defaultLabel,
        app: isAppManagedRoutine(routine) ? { name: app?.name, isGone: loaded && !app } : null,
      };
    },
    [providers, defaultLabel, apps, loaded],
  );
}

export function AppChip({ name, isGone }: ManagingApp) {
  const { t } = useTranslation();
  return (
    <Chip
      icon={AppIcon}
      title={t(isGone ? "routines:appManaged.orphanTitle" : "routines:appManaged.managedTitle")}
    >
      {isGone
        ? t("routines:appManaged.orphanLabel")
        : t("routines:appManaged.managedLabel", { name: name ?? t("routines:appManaged.someApp") })}
    </Chip>
  );
}

/** Runs a routine now. Returns whether the run has started, and shows the reason if the host refused. */
export async function pressRunNow(routineId: string): Promise<boolean> {
  const result = await useRoutinesStore.getState().runNow(routineId);
  if (result && !result.started)
    useNotificationQueueStore.getState().showTransientError(runNowRefusalText(result.reason));
  return result?.started === true;
}
