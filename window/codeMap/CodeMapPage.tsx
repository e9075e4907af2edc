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
  // The key makes a new CodeMap for another project and for Retry, so that no answer or timer of the last one counts.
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
