import { useEffect, useState } from "react";
import type { CodeMapStatus } from "../../../contract";
import { isWaiting } from "./readStatus";

const DELAY_MS = 1000;

/** Whether to show a build's progress. A build of less than a second shows none, unless its card is already visible. */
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
