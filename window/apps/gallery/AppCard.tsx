/*
 * Renders an app in the gallery, either as a compact card with a status and a menu or as a wide
 * featured card with highlights. Both share one block of texts, whose name button leads to the
 * details. Nothing here keeps state: what is shown follows from the app record, and clicks go out
 * through the callbacks or, for the menu, through the flows.
 */
import type { AppRecord } from "../../../contract";
import { Button, Chip, IconButton, MenuButton, type MenuItem, MoreIcon } from "../../kit";
import { useAppsTranslation } from "../../routines";
import { AppStatus, isRunnable } from "../parts/AppStatus";
import { AppTile } from "../parts/AppTile";
import styles from "./gallery.module.css";
import type { AppFlows } from "./useAppFlows";

interface CardProps {
  app: AppRecord;
  /**
   * AppsView gives one such object to the gallery and to FlowDialogs, so a card only starts a flow
   * and draws no dialog itself.
   */
  flows: AppFlows;
  onOpen(appId: string): void;
  onSelect(appId: string): void;
}

/** The app's name, which makes the whole card clickable, and its description. */
function CardTexts({ app, onSelect, note }: Pick<CardProps, "app" | "onSelect"> & { note?: string }) {
  const t = useAppsTranslation();
  return (
    <>
      <button
        type="button"
        className={styles.name}
        aria-label={t("apps:appCard.detailsAria", { name: app.name })}
        onClick={() => onSelect(app.id)}
      >
        {app.name}
      </button>
      {note && <code className={styles.line}>{note}</code>}
      <span className={styles.line}>{app.tagline}</span>
      <p className={styles.description}>{app.description}</p>
    </>
  );
}

/**
 * An ambiguous app shows its id below the name, so that cards with similar texts can be told
 * apart.
 */
export function AppCard({ app, isAmbiguous, flows, onOpen, onSelect }: CardProps & { isAmbiguous: boolean }) {
  const t = useAppsTranslation();
  const { id, name, disabled, version } = app;
  // This decides on the menu and the tooltip. The Open button asks isRunnable instead, so the two
  // can appear independently.
  const isReady = app.status === "ready";
  const actionsLabel = t("apps:appCard.actionsAria", { name });
  // These entries join the menu only if the app is installed. The version is a disabled entry
  // because it only informs.
  const ofInstalled: MenuItem[] = [
    {
      id: "version",
      label: t("apps:appCard.versionLabel", { version }),
      disabled: true,
      separatorBefore: true,
    },
    { id: "update", label: t("apps:actions.checkForUpdates"), onSelect: () => flows.checkForUpdate(app) },
    {
      id: "uninstall",
      label: t("apps:actions.uninstall"),
      tone: "danger",
      onSelect: () => flows.requestUninstall(app),
    },
  ];
  // The tooltip takes the first case that fits: a disabled app says so even if it also has an
  // error, a ready one has none, and any other shows its error.
  return (
    <article
      className={styles.card}
      title={disabled ? t("apps:appCard.disabledTitle") : isReady ? undefined : app.error}
      data-testid={`app-card-${id}`}
    >
      <div className={styles.ends}>
        <AppTile app={app} size={40} showsUnread />
        <span className={styles.tag}>{app.category}</span>
      </div>
      <CardTexts app={app} onSelect={onSelect} note={isAmbiguous ? id : undefined} />
      <div className={styles.ends}>
        <AppStatus app={app} />
        <span className={styles.actions}>
          {isRunnable(app) && (
            <Button data-testid={`app-open-${id}`} onClick={() => onOpen(id)}>
              {t("apps:actions.open")}
            </Button>
          )}
          {isReady && (
            <MenuButton
              ariaLabel={actionsLabel}
              items={[
                {
                  id: "enable",
                  label: t(disabled ? "apps:appCard.enableApp" : "apps:appCard.disableApp"),
                  // The current disabled flag serves as the new enabled state: a disabled app
                  // passes true and is enabled, an enabled one passes false.
                  onSelect: () => flows.setEnabled(id, disabled),
                },
                ...(app.installed ? ofInstalled : []),
              ]}
            >
              {(button) => (
                <IconButton icon={MoreIcon} label={actionsLabel} data-testid={`app-menu-${id}`} {...button} />
              )}
            </MenuButton>
          )}
        </span>
      </div>
    </article>
  );
}

/**
 * Open is shown here whatever the app's status, so the caller chooses an app that can run. At most
 * three highlights appear: of five, the first three. Their texts are the React keys, so they must
 * differ.
 */
export function FeaturedApp({ app, isRecent, onOpen, onSelect }: CardProps & { isRecent: boolean }) {
  const t = useAppsTranslation();
  return (
    <>
      <h2 className={styles.label}>{t(isRecent ? "apps:featured.jumpBackIn" : "apps:featured.featured")}</h2>
      <article className={`${styles.card} ${styles.featured}`} data-testid={`app-featured-${app.id}`}>
        <AppTile app={app} size={60} showsUnread />
        <div className={styles.featuredTexts}>
          <span className={styles.tag}>
            {t(isRecent ? "apps:featured.recentlyUsed" : "apps:featured.featured")} · {app.category}
          </span>
          <CardTexts app={app} onSelect={onSelect} />
          <div className={styles.row}>
            {app.detail.highlights.slice(0, 3).map((highlight) => (
              <Chip key={highlight}>{highlight}</Chip>
            ))}
          </div>
        </div>
        <span className={styles.actions}>
          <Button variant="primary" onClick={() => onOpen(app.id)}>
            {t("apps:actions.open")}
          </Button>
          <Button onClick={() => onSelect(app.id)}>{t("apps:actions.details")}</Button>
        </span>
      </article>
    </>
  );
}
