/*
 * Builds the settings page for installed skills: a header with update and install buttons, error
 * notes, and below them the list, a loading text or an empty state. Skills and load errors come
 * from the skills store, update progress and update errors from the marketplace store. One success
 * ribbon is created here and shared with the list, so that an action started in the list is
 * reported at the page level. The install dialog is loaded on demand and opens on the view that
 * the clicked button asks for.
 */
import { type MouseEvent, useEffect, useState } from "react";
import { Trans, useTranslation } from "../../../i18n";
import {
  Badge,
  Button,
  EmptyState,
  Loading,
  lazyView,
  Muted,
  Note,
  Row,
  SettingContainer,
  SettingsPage,
  type SettingsPageProps,
  SkillIcon,
  Stack,
} from "../../../kit";
import { openExternal, openInBrowserTab } from "../../parts/leaveSettings";
import { Heading, LinkButton, Mono, PageTitle, Text } from "../../parts/parts";
import type { InstallModalProps } from "../install/InstallModal";
import { useMarketplaceStore } from "../marketplace/marketplaceStore";
import { updateAllSkills, useAvailableUpdates } from "../marketplace/skillUpdates";
import { Ribbon } from "../Ribbon";
import { fetchSkills, useSkillsStore } from "../skillsStore";
import { useSuccessRibbon } from "../useSuccessRibbon";
import { FailedSkillsSection } from "./FailedSkillsSection";
import styles from "./installed.module.css";
import { SkillList } from "./SkillList";
import { useOffSourceCount } from "./SkillSources";

const FORMAT_PAGE = "https://agentskills.io/specification";
/**
 * Each entry is the last part of a translation key under `settings:skills.categories`, so a new
 * one needs a text there. `as const` keeps the literal types from which the key is built.
 */
const EXAMPLES = ["coding", "design", "documents", "research"] as const;

/**
 * The dynamic import keeps the dialog out of the code that loads with this tab. It resolves to the
 * named export, since the module is not the component itself.
 */
const InstallModal = lazyView<InstallModalProps>(
  async () => (await import("../install/InstallModal")).InstallModal,
);

/**
 * Three values decide the lower part of the page. With `hasList` the list stays, even during a
 * reload. Without it, `isLoading` shows the loading text, and the empty state needs no load, no
 * error and no failed skills. After a failed load with nothing to list, just the error note
 * remains, so the page doesn't claim that no skills exist.
 */
export function SkillsSettingsTab({ isActive }: SettingsPageProps) {
  const { t } = useTranslation();
  const { skills, failedSkills, isLoading, error } = useSkillsStore();
  const { updatingAll, updateErrors } = useMarketplaceStore();
  // Controls more than the badge: the update button and the notes from `updateErrors` are also
  // hidden when it is 0, so old update errors vanish once no update is left.
  const count = useAvailableUpdates().length;
  const ribbon = useSuccessRibbon();
  // Null means that the dialog is closed. Any other value both opens it and selects its first
  // view, so there is no separate open flag to keep in step.
  const [installView, setInstallView] = useState<InstallModalProps["initialView"] | null>(null);
  // The list also has the switches for sources. While one is off, the list is shown even if it has no skills.
  const hasList = useOffSourceCount() > 0 || skills.length > 0 || ribbon.error !== "";
  // Loads the skills once when the tab mounts. `void` drops the return value, because React would
  // take anything an effect returns as its cleanup function.
  useEffect(() => void fetchSkills(), []);

  // A click with Cmd or Ctrl held opens the page externally. A plain click opens it in a browser
  // tab inside the app, which needs a title of its own.
  const learnMore = ({ metaKey, ctrlKey }: MouseEvent) =>
    metaKey || ctrlKey
      ? openExternal(FORMAT_PAGE)
      : openInBrowserTab(FORMAT_PAGE, t("settings:skills.agentSkillsSpecTabTitle"));
  // Kept in a constant because the same two buttons appear in the header and again in the empty
  // state.
  const installButtons = (
    <>
      <Button
        variant="primary"
        title={t("settings:skills.browseMarketplaceTitle")}
        onClick={() => setInstallView("marketplace")}
      >
        {t("settings:skills.browseMarketplace")}
      </Button>
      <Button title={t("settings:skills.installFromSourceTitle")} onClick={() => setInstallView("source")}>
        {t("settings:skills.install.titleSource")}
      </Button>
    </>
  );

  return (
    <SettingsPage>
      <SettingContainer id="setting-skills">
        <Stack>
          <Row>
            <PageTitle>
              {t("settings:skills.tabTitle")}
              {count > 0 && (
                <Badge tone="accent" title={t("settings:skillsSettingsTab.updatesAvailableTitle", { count })}>
                  {t("settings:skillsSettingsTab.updatesBadge", { count })}
                </Badge>
              )}
            </PageTitle>
            {count > 0 && (
              <Button
                busy={updatingAll}
                title={t("settings:skillsSettingsTab.reinstallTitle", { count })}
                onClick={updateAllSkills}
              >
                {updatingAll
                  ? t("settings:skills.updating")
                  : t("settings:skillsSettingsTab.updateAll", { count })}
              </Button>
            )}
            {installButtons}
          </Row>
          <Text>
            {t("settings:skills.subtitle")}{" "}
            <LinkButton title={t("settings:skills.learnMoreTitle")} onClick={learnMore}>
              {t("common:links.learnMore")}
            </LinkButton>
          </Text>
          {error && <Note>{error}</Note>}
          {count > 0 && updateErrors.map((text) => <Note key={text}>{text}</Note>)}
          <FailedSkillsSection errors={failedSkills} />
          {hasList && failedSkills.length > 0 && (
            <Heading>{t("settings:skillsSettingsTab.skillsCount", { count: skills.length })}</Heading>
          )}
          {hasList && <SkillList skills={skills} ribbon={ribbon} isActive={isActive} />}
          {!hasList && isLoading && <Loading>{t("settings:skills.loadingSkills")}</Loading>}
          {!hasList && !isLoading && !error && failedSkills.length === 0 && (
            <EmptyState
              icon={SkillIcon}
              title={t("settings:skills.emptyHeroTitle")}
              detail={t("settings:skills.emptyHeroBody")}
            >
              <Stack className={styles.hero}>
                <Row>{installButtons}</Row>
                <Row>
                  <Muted>{t("settings:skills.examplesLabel")}</Muted>
                  {EXAMPLES.map((example) => (
                    <Badge key={example}>{t(`settings:skills.categories.${example}`)}</Badge>
                  ))}
                </Row>
                <Muted>
                  <Trans
                    i18nKey="settings:skillsSettingsTab.dropSkillFootnote"
                    values={{ dir: `${window.hostAPI.userSkillsDir}/‹name›/` }}
                    components={{ path: <Mono /> }}
                  />
                </Muted>
              </Stack>
            </EmptyState>
          )}
          <Ribbon ribbon={ribbon} floats />
        </Stack>
      </SettingContainer>
      {installView && <InstallModal initialView={installView} onClose={() => setInstallView(null)} />}
    </SettingsPage>
  );
}
