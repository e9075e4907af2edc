/*
 * Keeps one ribbon for the latest skill action and runs its countdown. An uninstall goes through
 * remove, and if that yields a trash id, show puts the action on the ribbon and starts a new
 * countdown. When the time runs out or the ribbon is dismissed, show(null) purges the trash entry,
 * while undo closes the ribbon without purging and then restores the skill. The ref holds the
 * current action and its remaining time, so callbacks and timers read them without a new render.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import type { SkillScope } from "../../../contract";
import { useTranslation } from "../../i18n";
import { purgeUninstalledSkill, restoreUninstalledSkill, uninstallSkillByName } from "./skillActions";
import { toSkillErrorText } from "./skillsStore";

export const RIBBON_MS = 6000;

export interface LastAction {
  kind: "installed" | "updated" | "uninstalled";
  name: string;
  scope: SkillScope;
  version?: string;
  /** the marketplace row that was installed */
  slug?: string;
  trashId?: string;
}

export const removalKey = (name: string, scope: SkillScope) => `${name}::${scope}`;

export type SuccessRibbon = ReturnType<typeof useSuccessRibbon>;

/** The last install or removal, which can be undone for a few seconds. After that, a removal is final. */
export function useSuccessRibbon() {
  const { t } = useTranslation();
  const [lastAction, setLastAction] = useState<LastAction | null>(null);
  const [error, setError] = useState("");
  const [pendingRemovals, setPending] = useState<readonly string[]>([]);
  const [isPaused, setPaused] = useState(false);
  const shown = useRef<{ action: LastAction | null; leftMs: number }>({ action: null, leftMs: 0 });

  // Replacing or closing the ribbon purges the trash entry of the action shown before, unless the
  // caller turns purges off. Each call creates a new clock object, so the full time starts again.
  const show = useCallback((action: LastAction | null, { purges = true } = {}) => {
    const trashId = shown.current.action?.trashId;
    if (trashId && purges) purgeUninstalledSkill(trashId);
    shown.current = { action, leftMs: RIBBON_MS };
    setLastAction(action);
    setPaused(false);
  }, []);

  useEffect(() => {
    if (!lastAction || isPaused) return;
    // The cleanup must charge the elapsed time to the clock it started with, because show may have
    // replaced shown.current by then. A pause after 2000 ms leaves 4000 ms for the next timer.
    const [clock, since] = [shown.current, Date.now()];
    const timer = setTimeout(() => show(null), clock.leftMs);
    return () => {
      clearTimeout(timer);
      clock.leftMs -= Date.now() - since;
    };
  }, [lastAction, isPaused, show]);

  const remove = useCallback(
    async (name: string, scope: SkillScope): Promise<string | undefined> => {
      const key = removalKey(name, scope);
      setError("");
      setPending((keys) => [...keys, key]);
      try {
        // On failure the error text is set and the result is undefined, so uninstall shows no
        // ribbon.
        return (await uninstallSkillByName(name, scope)).trashId;
      } catch (failure) {
        setError(
          t("settings:skillsSettingsTab.couldNotUninstall", { name, error: toSkillErrorText(failure) }),
        );
      } finally {
        setPending((keys) => keys.filter((other) => other !== key));
      }
    },
    [t],
  );

  const uninstall = useCallback(
    async (name: string, scope: SkillScope) => {
      const trashId = await remove(name, scope);
      if (trashId) show({ kind: "uninstalled", name, scope, trashId });
    },
    [remove, show],
  );

  return {
    lastAction,
    error,
    clearError: () => setError(""),
    pendingRemovals,
    isPaused,
    setPaused,
    dismiss: () => show(null),
    reportInstallSuccess(action: LastAction) {
      setError("");
      show(action, { purges: false });
    },
    uninstall,
    undo() {
      if (!lastAction) return;
      const { name, scope, trashId } = lastAction;
      // The trash entry must outlive the ribbon here, because the restore below needs it.
      show(null, { purges: false });
      if (!trashId) return void remove(name, scope);
      restoreUninstalledSkill(trashId).catch((failure) =>
        setError(t("settings:skillsSettingsTab.couldNotRestore", { name, error: toSkillErrorText(failure) })),
      );
    },
  };
}
