/*
 * Turns a build into the props of the kit's progress bar. An unknown fraction counts as 0 percent,
 * and unless the state is "building" the bar is muted and has no sweep.
 */
import type { CodeMapBuild } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ProgressBar } from "../../kit";
import styles from "./cards.module.css";

export function BuildProgress({ build, className = "" }: { build: CodeMapBuild; className?: string }) {
  const { t } = useTranslation();
  const isBuilding = build.state === "building";
  return (
    <ProgressBar
      label={t("common:codeMap.progressLabel")}
      percent={100 * (build.fraction ?? 0)}
      isMuted={!isBuilding}
      sweep={isBuilding && (build.stalled || build.catchingUp) ? "rest" : undefined}
      className={`${styles.track} ${className}`}
    />
  );
}
