/*
 * Shows where the user is in the map, the one action that fits the build, its progress and an
 * unseen announcement for screen readers. A running update takes precedence over a waiting build,
 * and that over the plain rebuild button, in the action as well as in the announcement. Navigation
 * goes through the view store, while build commands go through the actions passed in.
 */
import { Fragment, useId, useState } from "react";
import type { CodeMapProjection, CodeMapStatus } from "../../../contract";
import { pathBaseName } from "../../files";
import { useTranslation } from "../../i18n";
import { ArrowLeftIcon, Button, RefreshIcon } from "../../kit";
import { BuildProgress } from "../cards/BuildProgress";
import { StaleDot } from "../cards/Card";
import { pauseReasonText } from "../cards/texts";
import { useKeptFocus } from "../cards/useKeptFocus";
import { type CodeMapNotice, isWaiting, percentOf } from "../status/readStatus";
import type { BuildActions } from "../status/useBuildActions";
import { goUp, useCodeMapViewStore } from "./codeMapViewStore";
import styles from "./MapHeader.module.css";

interface ActionProps {
  status: CodeMapStatus;
  actions: BuildActions;
  notice: CodeMapNotice | null;
  isUpdating: boolean;
}

export function MapHeader({
  path,
  projection,
  ...props
}: ActionProps & { path: string; projection: CodeMapProjection }) {
  const { t } = useTranslation();
  const { build } = props.status;
  // Stop and resume are wrapped because their buttons replace each other. The rebuild button gets
  // the plain start action, so no focus is owed after it.
  const { area, keeping } = useKeptFocus();
  const { actions, isUpdating } = props;
  // The project itself is the first pill, and its id of null stands for the top level. If the path
  // has no base name, the whole path is shown.
  const pills = [{ id: null, label: pathBaseName(path) || path }, ...projection.breadcrumb];
  const announcement = useAnnouncement(
    isUpdating ? "updating" : !isWaiting(build) ? null : build?.state === "failed" ? "failed" : "paused",
  );
  return (
    <header className={styles.header}>
      <h2>{t("common:codeMap.title")}</h2>
      <Button variant="quiet" disabled={projection.focusId === null} onClick={() => goUp(path, projection)}>
        <ArrowLeftIcon size={14} />
        {t("common:codeMap.up")}
      </Button>
      <nav className={styles.breadcrumb} aria-label={t("common:codeMap.title")}>
        {pills.map(({ id, label }, at) => (
          <Fragment key={id}>
            {at > 0 && <span aria-hidden>/</span>}
            <button
              type="button"
              title={label}
              aria-current={at === pills.length - 1 || undefined}
              onClick={() => useCodeMapViewStore.getState().setFocusId(path, id)}
            >
              {label}
            </button>
          </Fragment>
        ))}
      </nav>
      <div ref={area}>
        <HeaderAction
          {...props}
          actions={{ ...actions, stop: keeping(actions.stop), resume: keeping(actions.resume) }}
        />
      </div>
      {build && (isUpdating || isWaiting(build)) && <BuildProgress build={build} className={styles.bar} />}
      <span aria-live="polite" className={styles.unseen}>
        {announcement && t(`common:codeMap.announce.${announcement}`)}
      </span>
    </header>
  );
}

/**
 * Turns the current state into an announcement that outlasts it. When "updating" gives way to
 * null, the result is "done"; after another state, null keeps the last announcement. So null,
 * "updating", null, null gives null, "updating", "done", "done".
 */
function useAnnouncement(state: "updating" | "paused" | "failed" | null) {
  const [last, setLast] = useState<typeof state | "done">(null);
  const now = state ?? (last === "updating" ? "done" : last);
  // Setting the state while rendering makes React render again at once. In that pass both values
  // are equal, so it doesn't loop.
  if (now !== last) setLast(now);
  return now;
}

function HeaderAction({
  status: { build, freshness, curationFailure },
  actions,
  notice,
  isUpdating,
}: ActionProps) {
  const { t } = useTranslation();
  // Called before the returns below, because hooks must run in the same order in each render.
  const reasonId = useId();
  // A build of the kind "update" shows its percentage without a stop button; other kinds can be
  // stopped here.
  if (isUpdating)
    return (
      <div className={styles.pill}>
        <span>{t("common:codeMap.updating", { percent: percentOf(build) })}</span>
        {build?.kind !== "update" && (
          <button
            type="button"
            data-primary
            title={t("common:codeMap.stopUpdateTitle")}
            aria-label={t("common:codeMap.stopUpdate")}
            disabled={actions.busy === "stop"}
            onClick={actions.stop}
          >
            <span className={styles.wide}>{t("common:buttons.stop")}</span>
            <span className={styles.narrow}>{t("common:codeMap.stopUpdate")}</span>
          </button>
        )}
      </div>
    );
  // This comes before the check of the notice, so a waiting build can be resumed even after a
  // failed rebuild.
  if (build && isWaiting(build)) {
    const pending = freshness.pendingComponents > 0 ? t("common:codeMap.pendingWhilePaused") : "";
    // Either part can be empty, and trim removes the space that is then left over. If the user
    // paused the build and nothing is pending, both are empty and the general title is used.
    const reason =
      `${pauseReasonText(t, build, curationFailure)} ${pending}`.trim() ||
      t("common:codeMap.resumeUpdateTitle");
    // The hidden span repeats the tooltip, because aria-describedby can point to a hidden element
    // and its text is still read out.
    return (
      <Button
        key="resume"
        data-primary
        title={reason}
        aria-describedby={reasonId}
        disabled={actions.busy !== null}
        onClick={actions.resume}
      >
        {t("common:codeMap.resumeUpdate")}
        <span id={reasonId} hidden>
          {reason}
        </span>
      </Button>
    );
  }
  // For these two kinds, the degraded banner has a rebuild button of its own.
  if (notice?.kind === "rebuild_failed" || notice?.kind === "degraded") return null;
  return (
    <Button
      title={t(freshness.stale ? "common:codeMap.staleTitle" : "common:codeMap.rebuildTitle")}
      disabled={actions.busy !== null || build?.state === "building"}
      onClick={actions.start}
    >
      <RefreshIcon size={14} />
      {t("common:codeMap.rebuildButton")}
      {freshness.stale && <StaleDot />}
    </Button>
  );
}
