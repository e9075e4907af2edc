/*
 * Shows the connection form above the table tree. The project is their key, so switching projects
 * remounts both with fresh local state.
 */
import { useDbSettingsStore } from "../context";
import styles from "./DbBrowser.module.css";
import { DbConnectionForm } from "./DbConnectionForm";
import { DbTableTree } from "./DbTableTree";

export function DbBrowser() {
  const project = useDbSettingsStore(({ currentPath }) => currentPath);
  return (
    <div key={project} className={styles.browser}>
      <DbConnectionForm />
      <DbTableTree />
    </div>
  );
}
