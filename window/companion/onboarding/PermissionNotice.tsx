/*
 * Renders one consent question and reports the answer through `onAnswer`; it stores nothing
 * itself. It stays empty until the host has said whether the research searches the web, so that
 * the text doesn't grow while the user is reading it.
 */
import { useEffect, useId, useState } from "react";
import { useTranslation } from "../../i18n";
import { useSpeechStatus } from "../../voice";
import { activeModels } from "../session/activeModels";
import styles from "./RealtimeOnboarding.module.css";

/** Asks before the microphone or the disk is used, and says who receives which data. */
export function PermissionNotice({
  kind,
  onAnswer,
}: {
  kind: "microphone" | "disk";
  onAnswer(isAllowed: boolean): void;
}) {
  const { t } = useTranslation();
  const titleId = useId();
  const recogniser = useSpeechStatus(({ listen }) => listen?.name);
  const [searchesWeb, setSearchesWeb] = useState<boolean>();
  useEffect(() => {
    // A failure counts as false, because `undefined` would keep the notice from ever appearing.
    window.profileAPI.describeProbe().then(
      (probe) => setSearchesWeb(probe.searchesWeb),
      () => setSearchesWeb(false),
    );
  }, []);
  if (searchesWeb === undefined) return null;
  const provider = activeModels().mainPreset?.provider;
  // A blank line in the translation separates two parts: "A\n\nB" puts A first and B after the
  // sentence about the search. Without a blank line, `wayOut` is undefined and its paragraph is
  // left out.
  const [what, wayOut] = t(`common:companion.notices.${kind}.body`, { recogniser, provider }).split("\n\n");
  return (
    <div role="dialog" aria-labelledby={titleId} className={styles.notice}>
      <h1 id={titleId}>{t(`common:companion.notices.${kind}.title`)}</h1>
      <p>{what}</p>
      {kind === "disk" && searchesWeb && <p>{t("common:companion.notices.disk.search")}</p>}
      {wayOut && <p>{wayOut}</p>}
      <div className={styles.buttons}>
        <button type="button" onClick={() => onAnswer(false)}>
          {t(`common:companion.notices.${kind}.decline`)}
        </button>
        <button type="button" className={styles.primary} onClick={() => onAnswer(true)}>
          {t(`common:companion.notices.${kind}.allow`)}
        </button>
      </div>
    </div>
  );
}
