import { type SyntheticEvent, useState } from "react";
import { normalizeStudioMode } from "../../../chat";
import { StudioComposerModeTrack } from "../../../composer";
import { getProjectStorageItem, setProjectStorageItem } from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, isCommitEnterKey, useCompactWidth } from "../../../kit";
import { newChatIn } from "../../store/projectActions";
import styles from "./project.module.css";

const MODE_KEY = "studioOverviewMode";

/** By project: a look at a document or at another project takes the page away, and mustn't cost what was typed. */
const drafts = new Map<string, string>();

export function ProjectComposer({ path, name, isLarge }: { path: string; name: string; isLarge: boolean }) {
  const { t } = useTranslation();
  const [text, setText] = useState(drafts.get(path) ?? "");
  const [studioMode, setStudioMode] = useState(() =>
    normalizeStudioMode(getProjectStorageItem(path, MODE_KEY)),
  );
  const { ref: controls, isCompact: isCondensed } = useCompactWidth(360);
  const label = t("common:studio.project.composer.placeholder", { name });
  const submit = (event: SyntheticEvent) => {
    event.preventDefault();
    if (!text.trim()) return;
    drafts.delete(path);
    newChatIn(path, { studioMode, initialText: text.trim(), autoSend: true });
  };
  return (
    <form className={styles.composer} onSubmit={submit}>
      <textarea
        rows={isLarge ? 6 : 3}
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={({ target: { value } }) => {
          drafts.set(path, value);
          setText(value);
        }}
        onKeyDown={(event) => !event.shiftKey && isCommitEnterKey(event) && submit(event)}
      />
      <div ref={controls}>
        <StudioComposerModeTrack
          value={studioMode}
          isCondensed={isCondensed}
          onChange={(mode) => {
            setStudioMode(mode);
            setProjectStorageItem(path, MODE_KEY, mode);
          }}
        />
        <Button type="submit" variant="primary" disabled={!text.trim()}>
          {t("common:studio.project.composer.send")}
        </Button>
      </div>
    </form>
  );
}
