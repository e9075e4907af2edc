/*
 * Polls the host for the phone access status and sends it the user's changes. Both write the same
 * state, and `isChanging` keeps the answer to a poll from showing while a change is under way.
 */
import { useEffect, useRef, useState } from "react";
import type { RemoteAccessStatus } from "../../../contract";
import { getErrorMessage, LogCategory, logger } from "../../core";

const READ_EVERY_MS = 2000;

/** Reads the status from the host at regular intervals while the page is visible. */
export function usePhoneAccessStatus(isActive: boolean) {
  const [status, setStatus] = useState<RemoteAccessStatus>();
  const [isLoading, setLoading] = useState(true);
  const [isSaving, setSaving] = useState(false);
  // A ref, because `read` lives on in the interval across renders and would see only the state of
  // the render that created it.
  const isChanging = useRef(false);

  useEffect(() => {
    if (!isActive) return;
    const read = async () => {
      try {
        const answer = await window.remoteAccessAPI.getStatus();
        if (!isChanging.current) setStatus(answer);
      } catch (error) {
        // The last known status stays on screen, and the next tick tries again.
        logger.warn(LogCategory.APP, "Failed to read phone access status: {}", getErrorMessage(error));
      }
      setLoading(false);
    };
    // The interval first fires after 2 seconds, so the first read is started by hand.
    void read();
    const timer = setInterval(read, READ_EVERY_MS);
    return () => clearInterval(timer);
  }, [isActive]);

  async function setEnabled(on: boolean): Promise<void> {
    isChanging.current = true;
    setSaving(true);
    try {
      // The host answers with the new status, so no extra read is needed.
      setStatus(await window.remoteAccessAPI.setEnabled(on));
    } catch (error) {
      logger.error(LogCategory.APP, "Failed to change phone access: {}", getErrorMessage(error));
    }
    isChanging.current = false;
    setSaving(false);
  }

  return { status, isLoading, isSaving, setEnabled };
}
