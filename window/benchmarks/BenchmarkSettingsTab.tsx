/*
 * Shows the benchmark page of the settings, with one tab to start a run and one for results.
 * Without an open project it shows only an empty state, because both views need the project's
 * path. A started run's uid passes from the run view through this component to the results view.
 */
import { useState } from "react";
import { useCurrentProjectPath } from "../core";
import { useTranslation } from "../i18n";
import {
  ChartIcon,
  EmptyState,
  FolderIcon,
  PlayIcon,
  Segmented,
  SettingsPage,
  type SettingsPageProps,
} from "../kit";
import styles from "./benchmarks.module.css";
import { BenchmarkRunView } from "./polyglot/BenchmarkRunView";
import { BenchmarkResultsView } from "./results/BenchmarkResultsView";

export function BenchmarkSettingsTab({ onClose }: SettingsPageProps) {
  const { t } = useTranslation();
  const project = useCurrentProjectPath();
  const [tab, setTab] = useState<"run" | "results">("run");
  // Kept here because only one of the two views is mounted at a time. It stays set after the
  // switch, so the results view gets the same uid again when the user returns to it.
  const [startedUid, setStartedUid] = useState<string>();
  // Called by the run view with the new run's uid: it stores the uid and moves the user to the
  // results.
  const showRun = (uid: string) => {
    setStartedUid(uid);
    setTab("results");
  };
  return (
    <SettingsPage id="setting-benchmark" className={styles.page}>
      {project ? (
        <>
          <Segmented
            className={styles.centred}
            label={t("settings:tabs.benchmark.alt")}
            value={tab}
            onChange={setTab}
            options={[
              { id: "run", label: t("settings:benchmark.runBenchmarkTab"), icon: <PlayIcon size={16} /> },
              { id: "results", label: t("settings:benchmark.resultsTab"), icon: <ChartIcon size={16} /> },
            ]}
          />
          {tab === "run" ? (
            <BenchmarkRunView project={project} onRunStarted={showRun} />
          ) : (
            <BenchmarkResultsView project={project} autoSelectUid={startedUid} onCloseSettings={onClose} />
          )}
        </>
      ) : (
        <EmptyState
          icon={FolderIcon}
          title={t("settings:benchmark.noProject.title")}
          detail={t("settings:benchmark.noProject.message")}
        />
      )}
    </SettingsPage>
  );
}
