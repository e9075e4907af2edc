/*
 * Shows one app's full details in a modal sheet, with buttons to open, enable, disable, update or
 * uninstall it. The record is split into sections and a table of facts, and a section or row
 * without content leaves itself out. The small helpers at the top make that work by returning a
 * falsy value for empty input, which the section helper tests. The panel has no state of its own:
 * actions go to the flows object or to the callbacks, and a changed record arrives as a new prop.
 */
import { Fragment, type ReactNode } from "react";
import type { AppRecord } from "../../../contract";
import { Button, Chip, CloseIcon, IconButton, ModalPortal, Note } from "../../kit";
import { useAppsTranslation } from "../../routines";
import { AppStatus } from "../parts/AppStatus";
import { AppTile } from "../parts/AppTile";
import { capabilityLines } from "./capabilityLines";
import styles from "./dialogs.module.css";
import gallery from "./gallery.module.css";
import type { AppFlows } from "./useAppFlows";

interface AppDetailPanelProps {
  /**
   * The gallery looks this record up in its list on each render, so enabling or disabling the app
   * changes the open panel as soon as the list changes.
   */
  app: AppRecord;
  /**
   * The panel sets off questions and notices through this object but doesn't draw them. Whoever
   * owns the object has to render them.
   */
  flows: AppFlows;
  onOpen(appId: string): void;
  onClose(): void;
}

/**
 * Pairs a group in the result of capabilityLines with the text shown when that group is empty. The
 * first name is also the key of the heading, so it must match both the group and the translation.
 * The order here is the order on screen.
 */
const GROUPS = [
  ["canDo", "nothingOnBehalf"],
  ["canAccess", "nothingOnMachine"],
  ["networkAccess", "staysOnMachine"],
] as const;

/**
 * The pattern has two alternatives and the g flag, so both the scheme and one closing slash
 * disappear from the visible text, while the href keeps the full address. A missing or empty
 * address is returned as it is, and the facts table then skips the row.
 */
const link = (address: string | undefined) =>
  address && (
    <a href={address} target="_blank" rel="noreferrer">
      {address.replace(/^https?:\/\/|\/$/g, "")}
    </a>
  );

/**
 * The text of a line is also its React key, so duplicates are removed first. An empty list gives
 * false, which hides a surrounding Section and lets the capability groups fall back to their
 * "nothing" text with ||.
 */
const bullets = (lines: string[]) =>
  lines.length > 0 && (
    <ul>
      {[...new Set(lines)].map((line) => (
        <li key={line}>{line}</li>
      ))}
    </ul>
  );

/**
 * Tests the children before it draws the heading. The condition therefore belongs in the child
 * expression itself: an element counts as content even if it later renders nothing, and so does an
 * empty array. That is why the callers check the length before they map.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) =>
  children ? (
    <section>
      <h3>{title}</h3>
      {children}
    </section>
  ) : null;

export function AppDetailPanel({ app, flows, onOpen, onClose }: AppDetailPanelProps) {
  const t = useAppsTranslation();
  const { id, name, version, category, disabled, installed, detail } = app;
  const { publisher, screenshots, changelog } = detail;
  // An app that isn't ready can't be opened or enabled here. Its error text is shown and its
  // capabilities section is left out.
  const isReady = app.status === "ready";
  // The false asks for the plain wording, not the one used in the question before an install. The
  // result is an object that GROUPS indexes by name.
  const lines = capabilityLines(detail, t, false);
  // Only a null or undefined long description falls back to the short one. An empty string is
  // kept, and the section then disappears.
  const about = detail.longDescription ?? app.description;
  // Each row is a translation key and a value, and a falsy value drops the row. For an installed
  // app the folder is false, and without network domains the joined text is empty, so neither row
  // appears.
  const facts = [
    ["appId", id],
    ["version", version ?? t("apps:detail.unversioned")],
    ["category", category],
    ["folder", !installed && app.dir],
    ["license", detail.license],
    ["homepage", link(detail.homepage)],
    ["repository", link(detail.repository)],
    ["network", detail.networkDomains.join(", ")],
  ] as const;
  /** Closes the panel first, because the gallery behind it shows the result. */
  const leaveFor = (action: (app: AppRecord) => void) => () => {
    onClose();
    action(app);
  };

  // The main button has three cases: unavailable if the app isn't ready, enable if it is disabled,
  // and open otherwise. Opening doesn't call onClose, because the gallery forgets the selected app
  // once it is hidden. Enabling and disabling keep the panel open, while update and uninstall
  // close it through leaveFor.
  return (
    <ModalPortal onCancel={onClose}>
      <div
        role="dialog"
        aria-modal="true"
        aria-label={t("apps:appCard.detailsAria", { name })}
        className={styles.sheet}
      >
        <header>
          <AppTile app={app} size={64} />
          <div>
            <h2>{name}</h2>
            <p>{app.tagline}</p>
            {publisher && <p>{t("apps:detail.byPublisher", { name: publisher.name })}</p>}
          </div>
          <IconButton icon={CloseIcon} label={t("apps:detail.closeAria")} onClick={onClose} />
        </header>
        <div className={gallery.row}>
          <Button
            variant="primary"
            disabled={!isReady}
            onClick={() => (disabled ? flows.setEnabled(id, true) : onOpen(id))}
          >
            {t(!isReady ? "apps:status.unavailable" : disabled ? "apps:actions.enable" : "apps:actions.open")}
          </Button>
          {isReady && !disabled && (
            <Button onClick={() => flows.setEnabled(id, false)}>{t("apps:actions.disable")}</Button>
          )}
          {installed && (
            <>
              <Button onClick={leaveFor(flows.checkForUpdate)}>{t("apps:actions.checkForUpdates")}</Button>
              <Button variant="danger" onClick={leaveFor(flows.requestUninstall)}>
                {t("apps:actions.uninstall")}
              </Button>
            </>
          )}
        </div>
        {!isReady && <Note className={styles.error}>{app.error}</Note>}
        {app.warnings.length > 0 && (
          <div className={styles.banner} data-tone="warn">
            <strong>{t("apps:detail.authoringWarnings")}</strong>
            {bullets(app.warnings)}
          </div>
        )}
        <div className={gallery.row}>
          <AppStatus app={app} />
          {version && <Chip>{t("apps:detail.versionChip", { version })}</Chip>}
          <Chip>{category}</Chip>
          <Chip>{t(installed ? "apps:status.installed" : "apps:status.localCopy")}</Chip>
        </div>
        <Section title={t("apps:detail.highlights")}>{bullets(detail.highlights)}</Section>
        <Section title={t("apps:detail.screenshots")}>
          {screenshots.length > 0 && (
            <div className={styles.screenshots}>
              {screenshots.map((src) => (
                <img key={src} src={src} alt={t("apps:detail.screenshotAlt", { name })} />
              ))}
            </div>
          )}
        </Section>
        <Section title={t("apps:detail.capabilitiesTitle")}>
          {/* If the manifest can't be read, the app's permissions are unknown. */}
          {isReady && (
            <div className={styles.banner}>
              {GROUPS.map(([group, nothing]) => (
                <Fragment key={group}>
                  <h4>{t(`apps:detail.${group}`)}</h4>
                  {bullets(lines[group].map(({ text }) => text)) || <p>{t(`apps:detail.${nothing}`)}</p>}
                </Fragment>
              ))}
            </div>
          )}
        </Section>
        <Section title={t("apps:detail.about")}>{about && <p>{about}</p>}</Section>
        <Section title={t("apps:detail.whatsNew")}>
          {changelog.length > 0 &&
            changelog.map(({ version, date, notes }) => (
              <Fragment key={version}>
                <h4>
                  v{version}
                  {date && t("apps:detail.changelogDate", { date })}
                </h4>
                <p>{notes}</p>
              </Fragment>
            ))}
        </Section>
        <Section title={t("apps:detail.information")}>
          <dl>
            {facts.map(
              ([key, value]) =>
                value && (
                  <Fragment key={key}>
                    <dt>{t(`apps:detail.${key}`)}</dt>
                    <dd>{value}</dd>
                  </Fragment>
                ),
            )}
          </dl>
        </Section>
        <Section title={t("apps:detail.developer")}>
          {publisher && (
            <p>
              {publisher.name}
              {publisher.url && " · "}
              {link(publisher.url)}
            </p>
          )}
        </Section>
      </div>
    </ModalPortal>
  );
}
