/*
 * Runs the steps of installing, updating, enabling, removing and restoring apps, and holds the
 * state that the dialogs draw. An install or uninstall has two halves: the first sets a question,
 * and the second runs when the user confirms it. Host calls go through one wrapper that clears the
 * old error, catches a failure and reloads the app list at the end. Messages come in two kinds, an
 * undo offer and a plain notice, and the undo offer is shown first.
 */
import { useEffect, useRef, useState } from "react";
import type { AppPackageInfo, AppRecord, AppUpdate } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { takeLostFocus } from "../../kit";
import { loadApps, useAppsTranslation } from "../../routines";

/**
 * Derived from the hook's return value, so a member added there is available to the components
 * without a second declaration.
 */
export type AppFlows = ReturnType<typeof useAppFlows>;

type Question =
  { kind: "install"; path: string; info: AppPackageInfo } | { kind: "uninstall"; app: AppRecord };

interface Toast {
  text: string;
  /** identifies the uninstalled app, which the user can still restore */
  trashId?: string;
}

const UNDO_MS = 8000;
const NOTICE_MS = 5000;
/**
 * Extra permission for the host, sent only for the two kinds of install where the dialog has
 * warned the user.
 */
const OPTIONS = { "id-collision": { replaceDifferentApp: true }, downgrade: { downgrade: true } } as const;

/** Installs, updates and removes apps: asks the user, calls the host and shows the result. */
export function useAppFlows(onInstalled = (_appId: string) => {}) {
  const t = useAppsTranslation();
  const [question, setQuestion] = useState<Question>();
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const [undo, setUndo] = useState<Toast>();
  const [notice, setNotice] = useState<Toast>();
  const undoButton = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    if (!undo) return;
    takeLostFocus(undoButton.current);
    // The "Undo" button stays while it has the focus, or the focus would be lost.
    const isFocused = () => undoButton.current?.matches(":focus") ?? false;
    // An interval and not a timeout, because the check has to be repeated while the button has the
    // focus. If it is focused at 8 seconds and left at 9, the toast goes at 16.
    const timer = setInterval(() => !isFocused() && setUndo(undefined), UNDO_MS);
    return () => clearInterval(timer);
  }, [undo]);
  useEffect(() => {
    // The notice is shown once "Undo" has gone.
    if (undo || !notice) return;
    // The time starts only after the undo offer has gone, so a notice that had to wait still gets
    // its full 5 seconds.
    const timer = setTimeout(() => setNotice(undefined), NOTICE_MS);
    return () => clearTimeout(timer);
  }, [undo, notice]);

  // Turns an async job into a plain event handler. Jobs report failure by throwing, and the end
  // part runs after success, failure and a cancelled file choice alike.
  const flow =
    <Args extends unknown[]>(work: (...args: Args) => Promise<unknown>) =>
    (...args: Args): void => {
      setError(undefined);
      work(...args)
        .catch((failure) => setError(getHostErrorMessage(failure)))
        .finally(() => {
          // Busy is reset here for all jobs, so a job only has to switch it on.
          setBusy(false);
          void loadApps();
        });
    };
  // The question appears only after the host has read the package. An unreadable one throws
  // instead, and the error is shown without a question.
  const preview = async (path: string) => {
    const info = await window.appsAPI.previewVtr(path);
    if ("error" in info) throw new Error(info.error);
    setQuestion({ kind: "install", path, info });
  };
  // Changes a result with ok false into an exception, so that refusals and rejected calls take the
  // same path through flow. After it, the caller can use the data without another check.
  const succeeded = <Data>(result: ({ ok: true } & Data) | { ok: false; error: string }): Data => {
    if (!result.ok) throw new Error(result.error);
    return result;
  };

  return {
    question,
    isBusy,
    error,
    toast: undo ?? notice,
    undoButton,
    cancel: () => {
      // The host call can't be taken back once it runs, so the question has to stay until it ends.
      if (isBusy) return;
      setQuestion(undefined);
      setError(undefined);
    },
    clearError: () => setError(undefined),
    startInstall: flow(async () => {
      const path = await window.appsAPI.pickVtr();
      if (path) await preview(path);
    }),
    installPackage: flow(preview),
    confirmInstall: flow(async (path: string, { appId, install: { kind } }: AppPackageInfo) => {
      setBusy(true);
      succeeded(
        await window.appsAPI.installVtr(
          path,
          kind === "id-collision" || kind === "downgrade" ? OPTIONS[kind] : undefined,
        ),
      );
      // Reached only after success. A failure throws above, which leaves the question open with
      // the error in it and doesn't call onInstalled.
      setQuestion(undefined);
      onInstalled(appId);
    }),
    checkForUpdate: flow(async ({ id, name }: AppRecord) => {
      const path = await window.appsAPI.pickVtr();
      if (!path) return;
      const update = succeeded<AppUpdate>(await window.appsAPI.updateFromVtr(id, path));
      setNotice({
        text: update.updated
          ? t("apps:notice.updated", { name, version: update.version })
          : t("apps:notice.upToDate", { name, version: update.installedVersion }),
      });
    }),
    requestUninstall: (app: AppRecord) => setQuestion({ kind: "uninstall", app }),
    confirmUninstall: flow(async ({ id, name }: AppRecord) => {
      setBusy(true);
      // The question closes on both outcomes, unlike the one for an install, so a failure is shown
      // as a toast.
      const { trashId } = succeeded<{ trashId: string }>(
        await window.appsAPI.uninstall(id).finally(() => setQuestion(undefined)),
      );
      // "Undo" takes the focus only if nothing else has it, so the app's card has to go first.
      await loadApps();
      setUndo({ text: t("apps:uninstall.toast", { name }), trashId });
    }),
    undoUninstall: flow(async (trashId: string) => {
      // The offer disappears before the host is called, so a second click can't restore the same
      // app twice.
      setUndo(undefined);
      succeeded(await window.appsAPI.restoreApp(trashId));
    }),
    setEnabled: flow((id: string, enabled: boolean) => window.appsAPI.setEnabled(id, enabled)),
  };
}
