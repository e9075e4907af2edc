/*
 * Draws a build's progress as a bar that assistive technology can read. The announced value comes
 * from percentOf, while the width is worked out here to one decimal: a fraction of 0.4567 gives
 * 45.7%, and an unknown one gives 0.0%.
 */
import type { CodeMapBuild } from "../../../contract";
import { useTranslation } from "../../i18n";
import { percentOf } from "../status/readStatus";
import styles from "./cards.module.css";

export function ProgressBar({ build, className = "" }: { build: CodeMapBuild; className?: string }) {
  const { t } = useTranslation();
  // When this is true, data-muted becomes undefined and React leaves the attribute out. With
  // "false" as its value, a [data-muted] selector would still match.
  const isBuilding = build.state === "building";
  return (
    <div
      role="progressbar"
      aria-label={t("common:codeMap.progressLabel")}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percentOf(build)}
      className={`${styles.track} ${className}`}
      data-muted={!isBuilding || undefined}
    >
      <div className={styles.fill} style={{ width: `${((build.fraction ?? 0) * 100).toFixed(1)}%` }} />
      {isBuilding && (build.stalled || build.catchingUp) && <div className={styles.sweep} />}
    </div>
  );
}
