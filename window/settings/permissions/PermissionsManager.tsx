/*
 * Shows the allowed commands or the allowed directories of a project, one list at a time, in a
 * chosen order. `useProjectPermissions` holds the data. The handlers here work out the whole new
 * list and pass it on together with the single value that changed, so that the screen can change
 * before the host answers. `addDirectory` decides whether a directory is needed and which others
 * it replaces. Sorting affects only the display, while the lists passed on keep the host's order.
 */
import { useState } from "react";
import { normalizePath } from "../../core";
import { useTranslation } from "../../i18n";
import { Segmented, Select, SettingContainer, SettingInfo, SettingRow, SettingTitle } from "../../kit";
import { PermissionList } from "./PermissionList";
import styles from "./PermissionsManager.module.css";
import {
  addDirectory,
  PERMISSION_SORT_MODES,
  type PermissionSortMode,
  sortPermissionEntries,
} from "./permissionLists";
import { useProjectPermissions } from "./useProjectPermissions";

interface PermissionsManagerProps {
  projectPath: string;
  /**
   * Only handed to the hook, which reads the permissions again when it changes.
   */
  chatId: string | null | undefined;
}

/**
 * Indexed with each of `PERMISSION_SORT_MODES` to label the options, so a new mode needs a text
 * key here too.
 */
const sortLabels = {
  "alpha-asc": "settings:permissions.sortAlphaAsc",
  "alpha-desc": "settings:permissions.sortAlphaDesc",
  "date-asc": "settings:permissions.sortOldestFirst",
  "date-desc": "settings:permissions.sortNewestFirst",
} as const;

/** The commands and directories that the agents of a project may use without asking. */
export function PermissionsManager({ projectPath, chatId }: PermissionsManagerProps) {
  const { t } = useTranslation();
  const { permissions, isLoading, grant, remove } = useProjectPermissions(projectPath, chatId);
  const [list, setList] = useState<"commands" | "directories">("commands");
  // This mode leaves the host's order untouched.
  const [sortMode, setSortMode] = useState<PermissionSortMode>("date-asc");
  const { allowedCommands, allowedDirectories } = permissions;
  // Normalizes both sides, so that two spellings of the same path still match. The badge, the
  // button's tooltip and the block on removal all depend on this check.
  const isProjectRoot = (directory: string) => normalizePath(directory) === normalizePath(projectPath);

  // Returns the reason for a refusal, which `PermissionList` shows, or undefined once the command
  // is on its way to the host.
  const addCommand = (text: string) => {
    // Trimmed before the comparison, so " git status " counts as a duplicate of "git status".
    // Otherwise the match is exact, including case.
    const command = text.trim();
    if (allowedCommands.includes(command)) return t("settings:permissions.commandExists");
    // Appended at the end, because sorting by date takes the position in the list as the order of
    // granting.
    grant("bash", command, { allowedCommands: [...allowedCommands, command] });
  };

  const allowDirectory = (text: string) => {
    // For example, "/data" typed beside "/data/a" and "/home/u" sends "/data" to the host and
    // shows "/home/u" and "/data". A directory that is already covered, or isn't absolute, sends
    // nothing and returns a reason.
    const change = addDirectory(text, allowedDirectories);
    if (!("problem" in change))
      grant("directory", change.directory, { allowedDirectories: change.directories });
    else if (change.problem === "covered")
      return t("settings:permissionsManager.alreadyCoveredBy", { path: change.by });
    else return t("settings:permissions.directoryMustBeAbsolute");
  };

  // The hook never sets this back to true, so later reads leave the lists and any half-typed text
  // in place.
  if (isLoading)
    return (
      <SettingContainer>
        <SettingInfo>{t("settings:permissions.loading")}</SettingInfo>
      </SettingContainer>
    );
  // The two lists have different keys, so switching between them mounts a fresh `PermissionList`.
  // Text typed for a command, or an error about it, doesn't carry over to the directories.
  return (
    <SettingContainer>
      <SettingTitle>{t("settings:permissions.title")}</SettingTitle>
      <SettingRow className={styles.bar}>
        <Segmented
          label={t("settings:permissions.title")}
          value={list}
          onChange={setList}
          options={[
            { id: "commands", label: t("settings:permissions.tabCommands") },
            { id: "directories", label: t("settings:permissions.tabDirectories") },
          ]}
        />
        <Select
          aria-label={t("common:buttons.sort")}
          value={sortMode}
          onChange={(event) => setSortMode(event.target.value as PermissionSortMode)}
        >
          {PERMISSION_SORT_MODES.map((mode) => (
            <option key={mode} value={mode}>
              {t(sortLabels[mode])}
            </option>
          ))}
        </Select>
      </SettingRow>
      {list === "commands" ? (
        <PermissionList
          key="commands"
          entries={sortPermissionEntries(allowedCommands, sortMode)}
          emptyText={t("settings:permissions.noCommands")}
          placeholder={t("settings:permissions.addCommandPlaceholder")}
          removeTitle={() => t("settings:permissions.removeCommandTitle")}
          onAdd={addCommand}
          onRemove={(command) =>
            remove("bash", command, { allowedCommands: allowedCommands.filter((each) => each !== command) })
          }
        />
      ) : (
        <PermissionList
          key="directories"
          entries={sortPermissionEntries(allowedDirectories, sortMode)}
          emptyText={t("settings:permissions.noDirectories")}
          placeholder={t("settings:permissions.addDirectoryPlaceholder")}
          note={t("settings:permissions.directoriesHelperText")}
          badge={(directory) =>
            isProjectRoot(directory) && (
              <span className={styles.badge}>{t("settings:permissions.projectRootBadge")}</span>
            )
          }
          removeTitle={(directory) =>
            isProjectRoot(directory)
              ? t("settings:permissions.cannotRemoveProjectDir")
              : t("settings:permissions.removeDirectoryTitle")
          }
          canRemove={(directory) => !isProjectRoot(directory)}
          onAdd={allowDirectory}
          onRemove={(directory) =>
            remove("directory", directory, {
              allowedDirectories: allowedDirectories.filter((each) => each !== directory),
            })
          }
        />
      )}
    </SettingContainer>
  );
}
