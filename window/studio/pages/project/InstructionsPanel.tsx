import { useCallback, useEffect, useRef, useState } from "react";
import { useTranslation } from "../../../i18n";
import { Button, TextArea } from "../../../kit";
import { ioError } from "../../store/projectChanges";
import page from "../pages.module.css";
import { Panel } from "./panelParts";
import styles from "./project.module.css";

/**
 * Typed text that isn't saved yet, by project, and the stored text that it changes. It's kept outside the component, so
 * that a failed save loses nothing.
 */
const unsaved = new Map<string, { text: string; before: string }>();

const PAUSE_MS = 1000;

export function InstructionsPanel({ path }: { path: string }) {
  const { t } = useTranslation();
  const [text, setText] = useState(unsaved.get(path)?.text);
  const latest = useRef("");
  const [isForeign, setForeign] = useState(false);
  const [hasFailed, setFailed] = useState(false);

  const save = useCallback(async () => {
    const saving = unsaved.get(path);
    if (saving === undefined) return;
    const { text, before } = saving;
    const { ok } = await window.hostAPI.studioWriteInstructions(path, text, before).catch(ioError);
    setFailed(!ok);
    if (!ok) return;
    setForeign(false);
    latest.current = text;
    const typed = unsaved.get(path);
    if (typed === saving) unsaved.delete(path);
    else if (typed) typed.before = text;
  }, [path]);

  // Reloads the text when the user is about to edit it, because it may have been changed elsewhere.
  const read = useCallback(async () => {
    const stored = await window.hostAPI.studioReadInstructions(path).catch(() => null);
    if (stored) {
      setForeign(!stored.isOwn);
      latest.current = stored.text;
    }
    setText((shown) => unsaved.get(path)?.text ?? stored?.text ?? shown);
  }, [path]);

  const type = (value: string) => {
    unsaved.set(path, { text: value, before: unsaved.get(path)?.before ?? latest.current });
    setText(value);
  };

  useEffect(() => {
    // Retries a save that failed earlier.
    void save().then(read);
    // An element that is removed gets no blur event, so the text is saved here.
    window.addEventListener("pagehide", save);
    return () => {
      window.removeEventListener("pagehide", save);
      void save();
    };
  }, [read, save]);

  // Saves when the user pauses, so that neither a crash nor another window costs the text.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the text begins a new pause
  useEffect(() => {
    const timer = setTimeout(save, PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text, save]);

  return (
    <Panel title={t("common:studio.project.instructions.label")}>
      <TextArea
        rows={4}
        className={styles.field}
        aria-label={t("common:studio.project.instructions.label")}
        placeholder={t("common:studio.project.instructions.placeholder")}
        value={text ?? ""}
        onChange={({ target: { value } }) => type(value)}
        onFocus={read}
        onBlur={() => void save().then(read)}
      />
      <p className={hasFailed ? page.failure : page.note} aria-live="polite">
        {t(
          hasFailed
            ? "common:studio.project.instructions.saveFailed"
            : isForeign
              ? "common:studio.project.instructions.foreign"
              : "common:studio.project.instructions.help",
        )}
      </p>
      {isForeign && (
        <Button
          onClick={() => {
            type(text ?? "");
            void save();
          }}
        >
          {t("common:studio.project.instructions.takeOver")}
        </Button>
      )}
    </Panel>
  );
}
