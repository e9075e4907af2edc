import { useEffect, useState } from "react";
import type { CodeMapStatus } from "../../../contract";
import { isWaiting } from "./readStatus";

const DELAY_MS = 1000;

/** A build that is over within a second shows no progress, unless its card is on screen already. */
export function useProgressShown(status: CodeMapStatus | null): boolean {
  const isBuilding = status?.build?.state === "building";
  const [isDue, setDue] = useState(true);
  const isDueAtOnce = status === null || (!status.curated && isWaiting(status.build));
  if (!isBuilding && isDue !== isDueAtOnce) setDue(isDueAtOnce);
  useEffect(() => {
    if (!isBuilding) return;
    const timer = setTimeout(() => setDue(true), DELAY_MS);
    return () => clearTimeout(timer);
  }, [isBuilding]);
  return isBuilding && isDue;
}
