/*
 * Turns the build status from the host into what the window can show: a notice, a percentage or
 * the key of an error text. The functions hold no state. isWaiting matters most to noticeOf, which
 * holds back messages about the map's health while a stopped build can still be continued.
 */
import type { CodeMapBuild, CodeMapCode, CodeMapStatus, UnusableHelper } from "../../../contract";
import type { TextKey } from "../../i18n";

export type CodeMapNotice =
  | { kind: "rebuild_failed" | "degraded" | "partial_naming" }
  | { kind: "naming_model_unavailable"; model: UnusableHelper }
  | { kind: "naming_skipped"; skipped: { helper: UnusableHelper | null } };

export interface NamingState {
  canCurateNow: boolean;
  unusableHelper: UnusableHelper | null;
}

export const isFromNamingModel = (helper: UnusableHelper | null | undefined): boolean =>
  helper?.source === "naming_model";

/** Whether the build has stopped and can be continued. */
export const isWaiting = (build: CodeMapBuild | null | undefined): boolean =>
  build?.state === "paused" || (build?.state === "failed" && build.resumable);

/**
 * A missing build or fraction counts as 0, and the result stays within 0 to 100: 0.426 gives 43,
 * and 1.2 gives 100.
 */
export const percentOf = (build: CodeMapBuild | null): number =>
  Math.min(100, Math.max(0, Math.round((build?.fraction ?? 0) * 100)));

export function errorTextOf(code?: CodeMapCode): TextKey {
  if (code === "NO_PROJECT") return "common:codeMap.errors.noProject";
  return code === "DB_UNAVAILABLE" ? "common:codeMap.errors.dbUnavailable" : "common:codeMap.errorBody";
}

export function noticeOf(
  status: CodeMapStatus | null,
  { canCurateNow, unusableHelper }: NamingState,
): CodeMapNotice | null {
  if (!status?.curated || status.build?.state === "building") return null;
  const rests = !isWaiting(status.build);
  // The order of these lines is the priority: a failed rebuild hides a degraded map, and both hide
  // the notices about naming.
  if (rests && status.healthReasonCode === "rebuild_failed") return { kind: "rebuild_failed" };
  if (rests && status.health === "degraded") return { kind: "degraded" };
  if (!canCurateNow && unusableHelper && isFromNamingModel(unusableHelper))
    return { kind: "naming_model_unavailable", model: unusableHelper };
  if (!canCurateNow && status.namingSkipped) return { kind: "naming_skipped", skipped: status.namingSkipped };
  return rests && status.unnamedComponents > 0 ? { kind: "partial_naming" } : null;
}
