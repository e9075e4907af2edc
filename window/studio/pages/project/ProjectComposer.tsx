import { type SyntheticEvent, useState } from "react";
import { normalizeStudioMode } from "../../../chat";
import { StudioComposerModeTrack } from "../../../composer";
import { getProjectStorageItem, setProjectStorageItem } from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, isCommitEnterKey, useCompactWidth } from "../../../kit";
import { newChatIn } from "../../store/projectActions";
import styles from "./project.module.css";

const MODE_KEY = "studioOverviewMode";

export function ProjectComposer({ path, name, isLarge }: { path: string; name: string; isLarge: boolean }) {
  const { t } = useTranslation();
  const [text, setText] = useState("");
  const [studioMode, setStudioMode] = useState(() =>
    normalizeStudioMode(getProjectStorageItem(path, MODE_KEY)),
  );
  const { ref: controls, isCompact: isCondensed } = useCompactWidth(360);
  const label = t("common:studio.project.composer.placeholder", { name });
  const submit = (event: SyntheticEvent) => {
    event.preventDefault();
    if (text.trim()) newChatIn(path, { studioMode, initialText: text.trim(), autoSend: true });
  };
  return (
    <form className={styles.composer} onSubmit={submit}>
      <textarea
        rows={isLarge ? 6 : 3}
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={(event) => setText(event.target.value)}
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
