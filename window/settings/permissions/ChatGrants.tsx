/*
 * Loads the grants of one chat from the host and shows a removable row for each, or nothing at all
 * when there are none. One state holds both the chat's title and its grants, and the answer to the
 * load fills it. A removal goes to the host first. Once that call resolves, the row is taken out
 * of the same state, so the list isn't read again.
 */
import { useEffect, useState } from "react";
import type { GrantedInChat } from "../../../contract";
import { useTranslation } from "../../i18n";
import { CloseIcon, SettingContainer, SettingTitle } from "../../kit";
import styles from "./PermissionList.module.css";

/** Lists what the user has allowed with "Always Allow" in the open chat, and lets them revoke it. */
export function ChatGrants({ projectPath, chatId }: { projectPath: string; chatId: string }) {
  const { t } = useTranslation();
  // Starts empty, so nothing is rendered until the load answers. A failed load leaves it as it is.
  const [{ title, grants }, setGranted] = useState<GrantedInChat>({ title: "", grants: [] });
  useEffect(() => {
    // Turns false on unmount or when the project or chat changes, so that a late answer for the
    // former chat can't replace the newer list.
    let isShown = true;
    window.hostAPI.ipc.invoke("chat:loadPermissions", projectPath, chatId).then(
      ({ granted }) => isShown && setGranted(granted),
      () => {},
    );
    return () => {
      isShown = false;
    };
  }, [projectPath, chatId]);
  if (grants.length === 0) return null;

  // A "bash" value gets an ellipsis, so "git status" reads "git status …". For "file_editing", the
  // value "project" shows the edit label alone, and another value follows it after a colon.
  const nameOf = ({ kind, value }: GrantedInChat["grants"][number]): string => {
    if (kind === "file_editing")
      return `${t("common:buttons.edit")}${value === "project" ? "" : `: ${value}`}`;
    if (kind === "siteActs") return `BrowserAct: ${value}`;
    return kind === "bash" ? `${value} …` : value;
  };
  const remove = async (grant: GrantedInChat["grants"][number]) => {
    await window.hostAPI.ipc.invoke("chat:removePermission", projectPath, chatId, grant.kind, grant.value);
    // Compares by identity, which works because the rows hand back the very objects in the state.
    // The updater form filters the current list, so overlapping removals all take effect.
    setGranted((now) => ({ ...now, grants: now.grants.filter((other) => other !== grant) }));
  };
  return (
    <SettingContainer>
      <SettingTitle>
        {t("chat:permission.alwaysAllow")} · {title}
      </SettingTitle>
      <ul className={styles.list}>
        {grants.map((grant) => (
          <li key={`${grant.kind} ${grant.value}`} className={styles.entry}>
            <span className={styles.text}>{nameOf(grant)}</span>
            <button
              type="button"
              className={styles.remove}
              title={t("common:buttons.remove")}
              aria-label={`${t("common:buttons.remove")}: ${nameOf(grant)}`}
              onClick={() => void remove(grant)}
            >
              <CloseIcon size={14} />
            </button>
          </li>
        ))}
      </ul>
    </SettingContainer>
  );
}
