/*
 * Draws whatever the app flows are currently asking or reporting: the question before an install,
 * the question before an uninstall, and the messages afterwards. The state lives in the flows
 * object, and the buttons here call back into it, which changes the state and so the dialog. For
 * an install, the relation between the package and what is already installed decides the wording
 * and how strongly the user is warned. The package's capabilities are listed in shortened form,
 * and the user can expand them line by line.
 */
import { useState } from "react";
import type { AppPackageInfo } from "../../../contract";
import { Button, CloseIcon, ConfirmModal, ErrorText, IconButton, Note } from "../../kit";
import { useAppsTranslation } from "../../routines";
import { type CapabilityLine, capabilityLines } from "./capabilityLines";
import styles from "./dialogs.module.css";
import type { AppFlows } from "./useAppFlows";

export function FlowDialogs({ flows }: { flows: AppFlows }) {
  const t = useAppsTranslation();
  const { question, toast, error, isBusy, cancel } = flows;
  // Only the toast of an uninstall has this id. It turns the plain notice into one with an "Undo"
  // button.
  const trashId = toast?.trashId;
  // An error becomes a toast only when no question is open, because the install dialog shows its
  // own error. A failed uninstall ends up here too, since its question is closed whether or not it
  // worked.
  return (
    <>
      {question?.kind === "install" && (
        <InstallConsentDialog flows={flows} path={question.path} info={question.info} />
      )}
      {question?.kind === "uninstall" && (
        <ConfirmModal
          title={t("apps:uninstall.confirmTitle", { name: question.app.name })}
          onCancel={cancel}
          actions={
            <>
              <Button autoFocus disabled={isBusy} onClick={cancel}>
                {t("apps:actions.cancel")}
              </Button>
              <Button
                variant="danger"
                busy={isBusy}
                data-testid="uninstall-confirm-btn"
                onClick={() => flows.confirmUninstall(question.app)}
              >
                {t(isBusy ? "apps:uninstall.uninstalling" : "apps:actions.uninstall")}
              </Button>
            </>
          }
        >
          {t("apps:uninstall.confirmBody")}
        </ConfirmModal>
      )}
      <div className={styles.toasts}>
        {error && !question && (
          <div className={styles.toast}>
            <ErrorText className={styles.error}>{error}</ErrorText>
            <IconButton
              icon={CloseIcon}
              iconSize={14}
              label={t("apps:notifications.dismiss")}
              onClick={flows.clearError}
            />
          </div>
        )}
        {toast && (
          <div role="status" className={styles.toast} data-testid={trashId ? "undo-toast" : "apps-notice"}>
            {toast.text}
            {trashId && (
              <Button
                ref={flows.undoButton}
                data-testid="undo-uninstall"
                onClick={() => flows.undoUninstall(trashId)}
              >
                {t("apps:actions.undo")}
              </Button>
            )}
          </div>
        )}
      </div>
    </>
  );
}

/**
 * Chooses the title, button, banner and tone from the kind of install. The tone matters beyond its
 * colour: the dialog treats anything other than "info" as risky.
 */
function installDialogTexts(
  { name, appId, install }: AppPackageInfo,
  t: ReturnType<typeof useAppsTranslation>,
) {
  const { kind, existing, incoming, dataDirExists } = install;
  const [from, to] = [existing?.version, incoming.version];
  // Builds the texts for the kinds that share one key pattern. The title names the new app unless
  // another name is given, and the banner names the existing one.
  const texts = (
    key: "reinstall" | "upgrade" | "downgrade" | "idCollision",
    tone: string,
    values: object,
    titleName = name,
  ) => ({
    title: t(`apps:install.${key}.title`, { name: titleName }),
    button: t(`apps:install.${key}.button`),
    banner: t(`apps:install.${key}.banner`, { name: existing?.name, ...values }),
    tone,
  });
  if (kind === "reinstall") return texts(kind, "info", { version: from });
  // Going from 1.2 to 1.3 gives the banner 1.2 as fromVersion and 1.3 as toVersion. A downgrade
  // passes the same two values under other names, because its text uses other placeholders.
  if (kind === "upgrade") return texts(kind, "info", { fromVersion: from, toVersion: to });
  if (kind === "downgrade") return texts(kind, "warn", { installedVersion: from, incomingVersion: to });
  // The kind is spelled with a hyphen but the translation key isn't, so it can't be passed on like
  // the others. The title names the existing app, as that is the one to be replaced, and the
  // banner sets the incoming app and its publisher against it.
  if (kind === "id-collision") {
    const by = incoming.publisher ? t("apps:install.byPublisher", { publisher: incoming.publisher }) : "";
    const all = texts(
      "idCollision",
      "danger",
      { incoming: incoming.name + by, appId, existing: existing?.name },
      existing?.name,
    );
    // The sentence about moved data is added only if a data folder exists for the app.
    return { ...all, banner: all.banner + (dataDirExists ? t("apps:install.idCollision.dataMoved") : "") };
  }
  // Any kind not handled above ends here and gets the ordinary title. Without shadowing the banner
  // is empty, and the dialog then leaves it out.
  const isShadowed = kind === "shadowed";
  return {
    title: t("apps:install.default.title", { name }),
    button: t(isShadowed ? "apps:install.shadowed.button" : "apps:install.default.button"),
    banner: isShadowed ? t("apps:install.shadowed.banner", { appId }) : "",
    tone: "info",
  };
}

function InstallConsentDialog({
  flows,
  path,
  info,
}: {
  flows: AppFlows;
  path: string;
  info: AppPackageInfo;
}) {
  const t = useAppsTranslation();
  const { isBusy, error, cancel } = flows;
  const { title, button, banner, tone } = installDialogTexts(info, t);
  // True for a downgrade and an id collision, the same two kinds for which confirmInstall passes
  // an extra option to the host. A new risky kind has to be added in both places.
  const isRisky = tone !== "info";
  // The groups lose their headings here and follow each other in the order capabilityLines returns
  // them: network, access, then actions. The true selects the stronger wording.
  const lines = Object.values(capabilityLines(info, t, true)).flat();
  // Cancel has the initial focus, so pressing Enter right away doesn't install anything. While the
  // install runs, Cancel is disabled and the dialog stays open to show a possible error.
  return (
    <ConfirmModal
      title={title}
      onCancel={cancel}
      testIds={{ backdrop: "install-backdrop", dialog: "install-consent" }}
      actions={
        <>
          <Button autoFocus disabled={isBusy} onClick={cancel}>
            {t("apps:actions.cancel")}
          </Button>
          <Button
            variant={isRisky ? "danger" : "primary"}
            busy={isBusy}
            data-testid="install-confirm"
            onClick={() => flows.confirmInstall(path, info)}
          >
            {isBusy ? t(isRisky ? "apps:install.working" : "apps:install.installing") : button}
          </Button>
        </>
      }
    >
      <div className={styles.consent}>
        {t("apps:install.subtitle", { appId: info.appId, version: info.version })}
        <h3>{t("apps:install.requestedCapabilities")}</h3>
        <ul>
          {lines.length === 0 && <li>{t("apps:capabilities.none")}</li>}
          {lines.map((line) => (
            <AccessLine key={line.text} line={line} />
          ))}
        </ul>
        {banner && (
          <p className={styles.banner} data-tone={tone} data-testid="install-conflict-banner">
            {banner}
          </p>
        )}
        {error && <Note className={styles.error}>{error}</Note>}
      </div>
    </ConfirmModal>
  );
}

/**
 * Starts with the short text and can only be expanded, not folded again. Of five names with ten
 * characters each, three are shown and the button offers 2 more. If no name is missing but a long
 * one was cut, the count is 0 and the button offers the whole text instead.
 */
function AccessLine({ line: { text, short, more } }: { line: CapabilityLine }) {
  const t = useAppsTranslation();
  const [isWhole, setWhole] = useState(false);
  return (
    <li>
      {isWhole ? text : short}
      {!isWhole && short !== text && (
        <>
          {" "}
          <Button small variant="quiet" className={styles.more} onClick={() => setWhole(true)}>
            {more > 0 ? t("apps:install.more", { count: more }) : t("apps:install.whole")}
          </Button>
        </>
      )}
    </li>
  );
}
