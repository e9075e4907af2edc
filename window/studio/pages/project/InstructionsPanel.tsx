import { useCallback, useEffect, useRef, useState } from "react";
import { useTranslation } from "../../../i18n";
import { ioError } from "../../store/projectChanges";
import page from "../pages.module.css";
import { Panel } from "./panelParts";
import styles from "./project.module.css";

export function InstructionsPanel({ path }: { path: string }) {
  const { t } = useTranslation();
  const [text, setText] = useState<string>();
  const [hasFailed, setFailed] = useState(false);
  /** what was typed and isn't stored yet */
  const unsaved = useRef<string>(undefined);

  const save = useCallback(async () => {
    const saving = unsaved.current;
    if (saving === undefined) return;
    const { ok } = await window.hostAPI.studioWriteInstructions(path, saving).catch(ioError);
    if (ok && unsaved.current === saving) unsaved.current = undefined;
    setFailed(!ok);
  }, [path]);

  useEffect(() => {
    void window.hostAPI
      .studioReadInstructions(path)
      .catch(() => "")
      .then((stored) => setText((typed) => typed ?? stored));
    // A field that is taken away loses the focus without saying so.
    window.addEventListener("pagehide", save);
    return () => {
      window.removeEventListener("pagehide", save);
      void save();
    };
  }, [path, save]);

  return (
    <Panel title={t("common:studio.project.instructions.label")}>
      <textarea
        rows={4}
        className={styles.field}
        aria-label={t("common:studio.project.instructions.label")}
        placeholder={t("common:studio.project.instructions.placeholder")}
        value={text ?? ""}
        onChange={({ target: { value } }) => {
          unsaved.current = value;
          setText(value);
        }}
        onBlur={save}
      />
      <p className={hasFailed ? page.failure : page.note} aria-live="polite">
        {t(
          hasFailed
            ? "common:studio.project.instructions.saveFailed"
            : "common:studio.project.instructions.help",
        )}
      </p>
    </Panel>
  );
}
