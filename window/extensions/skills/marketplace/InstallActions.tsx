/*
 * Shows the install button for the selected marketplace row, and next to it either a scope picker
 * or, once the skill is installed, its scope and an uninstall button. The install itself is run by
 * the parent, which passes the progress and error back as props. Uninstalling goes directly
 * through the shared ribbon, whose pending removals also drive the busy state.
 */
import type { SkillInstallScope } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { Badge, Button, CheckIcon, Muted, Note, Row, Spinner } from "../../../kit";
import { ScopePicker } from "../install/ScopePicker";
import { scopeWord, useSkillInstallPaths } from "../skillPlaces";
import { removalKey, type SuccessRibbon } from "../useSuccessRibbon";
import styles from "./marketplace.module.css";
import { type MarketplaceRow, marketplaceInstallState } from "./marketplaceRows";

interface InstallActionsProps {
  row: MarketplaceRow;
  isInstalling?: boolean;
  error?: string;
  /**
   * The scope for the next install. Once the skill is installed, the component shows the scope of
   * the installed copy instead.
   */
  scope: SkillInstallScope;
  setScope(scope: SkillInstallScope): void;
  /**
   * Is called on every click, even during an install or when the skill is already installed,
   * because `aria-disabled` doesn't block clicks. The handler has to ignore those calls itself.
   */
  onInstall(): void;
  ribbon: SuccessRibbon;
}

export function InstallActions({
  row,
  isInstalling,
  error,
  scope,
  setScope,
  onInstall,
  ribbon,
}: InstallActionsProps) {
  const { t } = useTranslation();
  const { canInstallToProject, folderOf } = useSkillInstallPaths();
  const state = marketplaceInstallState(row, row.installed);
  // Left undefined when an update is available, although `row.installed` is set then. Such a row
  // is therefore treated like a new install and keeps the button and the scope picker.
  const current = state === "installed" ? row.installed : undefined;

  // The order of the tests matters. A retry that is running shows progress and not the old error,
  // and an installed skill is never labelled as a retry. What is left after the test for `fresh`
  // is an update: version 1.3.0 gives "v1.3.0", and a row without a version gets a general word.
  function label(): string {
    if (isInstalling) return t("settings:skills.install.installing");
    if (current) return t("settings:skills.preview.ribbon.installed");
    if (error) return t("settings:skills.install.retry");
    if (state === "fresh") return t("settings:skills.install.install");
    return t("settings:skills.install.updateTo", {
      version: row.version ? `v${row.version}` : t("settings:skills.list.versionNew"),
    });
  }

  // Also gives "user" when nothing is installed, which has no effect because the badge is rendered
  // just for an installed skill.
  const category = current?.scope === "project-vantre" ? "project" : "user";
  return (
    <>
      <Row>
        {/* Never disabled, because a disabled button loses the focus. */}
        <Button
          className={styles.install}
          variant={current || isInstalling ? "secondary" : error ? "danger" : "primary"}
          aria-disabled={Boolean(current || isInstalling)}
          title={
            current
              ? t("settings:marketplacePreviewPane.alreadyInstalledScope", {
                  scope: scopeWord(current.scope),
                })
              : t(
                  canInstallToProject
                    ? "settings:skills.preview.installHintProject"
                    : "settings:skills.preview.installHintConfirm",
                )
          }
          onClick={onInstall}
        >
          {isInstalling ? <Spinner size={12} /> : current && <CheckIcon size={14} />}
          {label()}
        </Button>
        {current ? (
          <>
            <Badge
              tone={category}
              title={t("settings:marketplacePreviewPane.installedAtScope", {
                scope: scopeWord(current.scope),
              })}
            >
              {t(`settings:skills.preview.scopeBadge.${category}`)}
            </Badge>
            <Button
              variant="danger"
              busy={ribbon.pendingRemovals.includes(removalKey(current.name, current.scope))}
              aria-label={t("settings:marketplacePreviewPane.uninstallLabel", { name: current.name })}
              title={t("settings:skills.preview.uninstallTitle")}
              onClick={() => ribbon.uninstall(current.name, current.scope)}
            >
              {t("settings:skills.preview.uninstall")}
            </Button>
          </>
        ) : (
          <ScopePicker scope={scope} setScope={setScope} />
        )}
      </Row>
      <Muted>
        {current
          ? t("settings:skills.install.installedTo", { path: `${folderOf(current.scope)}/${current.name}` })
          : t("settings:skills.install.willInstallTo", { path: folderOf(scope) })}
      </Muted>
      {error && <Note>{error}</Note>}
    </>
  );
}
