/*
 * Keeps the latest phone access status for the components of this window. A status arrives as the
 * answer to a read, as the answer to a change, or as an event from the host, and each goes through
 * `applyPhoneAccessStatus`. Reads that a change has overtaken are dropped. The first mounted
 * subscriber starts a read and the listening, and the last one to unmount ends the listening.
 */
import { useEffect } from "react";
import { create } from "zustand";
import type { RemoteAccessStatus } from "../../../contract";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { phoneAccessState } from "./phoneAccessState";

interface PhoneAccessStore {
  /** null until the host has answered */
  status: RemoteAccessStatus | null;
  /** since when a phone could have connected, if none has */
  waitingSince: number | null;
  isSaving: boolean;
  refresh(): Promise<void>;
  setEnabled(enabled: boolean): Promise<void>;
}

let refreshing: Promise<void> | undefined;
/**
 * Increases when a change starts and when it ends. A status that was requested at an earlier count is out of
 * date.
 */
let changeCounter = 0;
/**
 * A count instead of a flag, because changes can overlap: when the first of two ends, 1 is left
 * and `isSaving` stays true.
 */
let changesUnderWay = 0;

export const usePhoneAccessStore = create<PhoneAccessStore>()((set) => ({
  status: null,
  waitingSince: null,
  isSaving: false,
  refresh() {
    // If a read starts at 0 and a change then raises the counter to 1, the read's answer is
    // dropped.
    const counted = changeCounter;
    refreshing ??= withTimeout(window.remoteAccessAPI.getStatus(), 10_000)
      .then(
        (status) => void (counted === changeCounter && applyPhoneAccessStatus(status)),
        (error) =>
          logger.warn(LogCategory.APP, "Failed to read phone access status: {}", getErrorMessage(error)),
      )
      .finally(() => {
        // Also reached after an error or a timeout, so that the next call can start a new read.
        refreshing = undefined;
      });
    return refreshing;
  },
  async setEnabled(enabled) {
    changeCounter++;
    changesUnderWay++;
    set({ isSaving: true });
    // Errors are logged and not passed on, so the lines below run in any case and `isSaving` can't
    // get stuck.
    await withTimeout(window.remoteAccessAPI.setEnabled(enabled), 30_000).then(
      applyPhoneAccessStatus,
      (error) => logger.error(LogCategory.APP, "Failed to change phone access: {}", getErrorMessage(error)),
    );
    changeCounter++;
    changesUnderWay--;
    set({ isSaving: changesUnderWay > 0 });
  },
}));

const applyPhoneAccessStatus = (status: RemoteAccessStatus): void =>
  usePhoneAccessStore.setState(({ waitingSince }) => ({
    status,
    waitingSince: phoneAccessState(status) === "ready" ? (waitingSince ?? Date.now()) : null,
  }));

function withTimeout<T>(promise: Promise<T>, ms: number): Promise<T> {
  return new Promise((resolve, reject) => {
    // This ends the waiting, not the call itself. A later answer has no effect on the settled
    // promise.
    const timer = setTimeout(() => reject(new Error(`timed out after ${ms}ms`)), ms);
    promise.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

let users = 0;
let unsubscribe: (() => void) | undefined;

/** Keeps the store up to date while any component that calls this is mounted. */
export function usePhoneAccessSubscription(): void {
  useEffect(() => {
    if (++users === 1) {
      void usePhoneAccessStore.getState().refresh();
      unsubscribe = window.remoteAccessAPI.onStatusChange(hear);
    }
    return () => {
      if (--users === 0) unsubscribe?.();
    };
  }, []);
}

function hear(status: RemoteAccessStatus): void {
  // Must be read before the new status replaces the old one. The message appears when the count
  // goes from 0 to 1, but not from 1 to 2.
  const hadPhone = Boolean(usePhoneAccessStore.getState().status?.attachedClientCount);
  applyPhoneAccessStatus(status);
  if (!hadPhone && phoneAccessState(status) === "active")
    useNotificationQueueStore
      .getState()
      .showTransientToast(i18n.t("common:studio.dispatch.active.title"), "success");
}
