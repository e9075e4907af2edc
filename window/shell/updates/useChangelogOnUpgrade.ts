import { useEffect, useState } from "react";
import { version } from "../../../package.json";
import { appStorage } from "../../core";

/** What is new in one version. `changelog.json` has one entry for each version. */
export interface Changelog {
  version: string;
  title?: string;
  features: { main: string; sub?: string[] }[];
  bugs: string[];
}

/** The notes for this version, shown once to users who have used an earlier one. */
export function useChangelogOnUpgrade() {
  const [changelog, setChangelog] = useState<Changelog>();
  useEffect(() => {
    const lastSeen = appStorage.getItem<string>("lastSeenVersion");
    if (lastSeen === version) return;
    appStorage.setItem("lastSeenVersion", version);
    if (lastSeen)
      void import("./changelog.json").then(({ default: all }) =>
        setChangelog((all as Changelog[]).find((notes) => notes.version === version)),
      );
  }, []);
  return { changelog, close: () => setChangelog(undefined) };
}
