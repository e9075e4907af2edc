/*
 * Decides what is shown for one project's code map. The hooks supply the status, the build
 * actions, whether naming is possible, and the map's data, and several of them report failures
 * through the same error setter. `screen` then picks one view in a fixed order: error, map,
 * nothing, progress, and last the empty card. A notice can stand above any of them.
 */
import { useState } from "react";
import { useCodeMapSettings } from "../core";
import { type TextKey, useTranslation } from "../i18n";
import { Card, CodeMapErrorCard } from "./cards/Card";
import { CodeMapDegradedBanner } from "./cards/CodeMapDegradedBanner";
import { CodeMapEmptyCard } from "./cards/CodeMapEmptyCard";
import { CodeMapProgressCard } from "./cards/CodeMapProgressCard";
import { MapHeader } from "./map/MapHeader";
import { MapScreen } from "./map/MapScreen";
import { useProjection } from "./map/useProjection";
import { isWaiting, noticeOf } from "./status/readStatus";
import { useBuildActions } from "./status/useBuildActions";
import { useCanCurate } from "./status/useCanCurate";
import { useProgressShown } from "./status/useProgressShown";
import { useStatus } from "./status/useStatus";

/**
 * Nothing in this body clears the error. Retry works because the parent changes the `key` in
 * `onRetry`, which starts a new instance with fresh state.
 */
export function CodeMap({ path, onRetry }: { path: string; onRetry(): void }) {
  const { t } = useTranslation();
  const [error, setError] = useState<TextKey | null>(null);
  const { status, refresh } = useStatus(path, setError);
  const actions = useBuildActions(path, refresh, setError);
  const naming = useCanCurate(status);
  const isProgressShown = useProgressShown(status);
  const projection = useProjection(path, status, setError);
  // A daily limit of zero or less counts as automatic naming being off.
  const isAutoNamingOff = useCodeMapSettings().dailyLimitUsd <= 0;
  const notice = noticeOf(status, naming);
  const build = status?.build;

  function screen() {
    if (error) return <CodeMapErrorCard message={t(error)} onRetry={onRetry} />;
    // This comes before the checks of the build, so a finished map stays visible during a rebuild,
    // and its header only shows that it is updating. Until the projection has arrived, nothing is
    // drawn here.
    if (status?.curated)
      return (
        projection && (
          <>
            <MapHeader {...{ path, projection, status, actions, notice }} isUpdating={isProgressShown} />
            {projection.nodes.length > 0 ? (
              <MapScreen path={path} projection={projection} />
            ) : (
              <Card title={t("common:codeMap.noSourceTitle")} text={t("common:codeMap.noSourceBody")} />
            )}
          </>
        )
      );
    // While a build runs but its progress isn't to be shown yet, the area stays blank, since the
    // empty card below would offer to start a build.
    if (build?.state === "building" && !isProgressShown) return null;
    // A build that failed for want of a provider goes to the empty card as long as naming is still
    // impossible. Once `canCurateNow` is true, the same build can get the progress card.
    const lacksModel =
      build?.state === "failed" && status?.curationReason === "no_provider" && !naming.canCurateNow;
    if (build && (isProgressShown || (isWaiting(build) && !lacksModel)))
      return (
        <CodeMapProgressCard build={build} failure={status?.curationFailure ?? null} actions={actions} />
      );
    // `hasBuild` is false while the status is still unknown, and not only when it is "empty".
    return (
      <CodeMapEmptyCard
        reason={status?.curationReason}
        failure={status?.curationFailure}
        hasBuild={status !== null && status.health !== "empty"}
        {...naming}
        isAutoNamingOff={isAutoNamingOff}
        onBuild={actions.start}
        isBuilding={actions.busy !== null}
      />
    );
  }

  return (
    <>
      {notice && (
        <CodeMapDegradedBanner
          notice={notice}
          stale={status?.freshness.stale}
          onRebuild={actions.start}
          isBusy={actions.busy !== null}
        />
      )}
      {screen()}
    </>
  );
}
