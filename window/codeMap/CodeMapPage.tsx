import { useState } from "react";
import { useCurrentProjectPath } from "../core";
import { CodeMap } from "./CodeMap";
import styles from "./CodeMap.module.css";
import { CodeMapNoProjectCard } from "./cards/Card";
import { useForgetFocus } from "./map/codeMapViewStore";

export function CodeMapPage() {
  const path = useCurrentProjectPath();
  const [reloads, setReloads] = useState(0);
  useForgetFocus(path);
  // A new `key` replaces the CodeMap for another project and on Retry, so that old responses and timers are ignored.
  return (
    <div className={styles.page} data-testid="code-map">
      {path ? (
        <CodeMap key={`${reloads} ${path}`} path={path} onRetry={() => setReloads(reloads + 1)} />
      ) : (
        <CodeMapNoProjectCard />
      )}
    </div>
  );
}
