/*
 * Offers local models for installation: one button for the recommended model and a menu with the
 * candidates. A missing engine or a missing selection ends the rendering early with an explanation
 * instead. The free disk space from the snapshot is compared with the size of each model, here for
 * the recommended one and in `Candidate` for each menu entry. Both ways of choosing end in
 * `onInstall`.
 */
import type { LocalEngineSnapshot, LocalModelCandidate } from "../../../../contract";
import { localizeHostText, type Translate, useTranslation } from "../../../i18n";
import { Button, MenuButton, MoreIcon } from "../../../kit";
import { formatByteSize, inLine, shortfallOf } from "./amounts";
import styles from "./LocalModelInstallPanel.module.css";
import { Caution, Info } from "./parts";

interface ChoiceViewProps {
  snapshot: LocalEngineSnapshot;
  /**
   * The main button passes no id, which leaves it to the receiver to settle on a model; the menu
   * passes the id of its entry.
   */
  onInstall(modelId?: string): void;
}

export function ChoiceView({ snapshot, onInstall }: ChoiceViewProps) {
  const { t } = useTranslation();
  const { selection, disk, engineBinaryAvailable, engineBinaryPath: path } = snapshot;
  // Only an explicit false stops here. While the availability is unknown, the choice is still
  // offered.
  if (engineBinaryAvailable === false)
    return (
      <>
        <Info>{t("settings:models.localInstall.engineMissing")}</Info>
        {path && (
          <Info className={styles.path}>{t("settings:models.localInstall.engineMissingPath", { path })}</Info>
        )}
      </>
    );
  if (!selection) return <Info>{t("settings:models.localInstall.selectionUnavailable")}</Info>;

  const { recommended, candidates, isBelowRequirements, warning } = selection;
  // The total size is read from the candidate, so the recommended model has to be looked up by id.
  // Without a match, `best` is undefined and the size is passed on as undefined.
  const best = candidates.find(({ entry }) => entry.id === recommended.id);
  // Too little disk space leads to a warning but disables nothing: the main button stays active,
  // and menu entries are disabled by `eligible` and `installBlocked` alone.
  const shortfall = shortfallOf(best, disk?.freeBytes);
  return (
    <>
      {isBelowRequirements && warning && <Caution>{localizeHostText(warning)}</Caution>}
      {shortfall > 0 && (
        <Caution>
          {t("settings:models.localInstall.primaryWontFit", {
            model: recommended.displayName,
            short: formatByteSize(shortfall),
          })}
        </Caution>
      )}
      <div className={styles.choice}>
        <Button variant="primary" className={styles.best} onClick={() => onInstall()}>
          {t("settings:models.localInstall.installBest")}
          <small>
            {inLine(recommended.displayName, recommended.quant, formatByteSize(best?.totalBytes))}
          </small>
        </Button>
        <MenuButton
          ariaLabel={t("settings:models.localInstall.menuLabel")}
          items={candidates.map((candidate) => ({
            id: candidate.entry.id,
            label: <Candidate candidate={candidate} freeBytes={disk?.freeBytes} />,
            disabled: !candidate.eligible || candidate.installBlocked !== undefined,
            onSelect: () => onInstall(candidate.entry.id),
          }))}
        >
          {(button) => (
            <Button aria-label={t("settings:models.localInstall.moreOptions")} {...button}>
              <MoreIcon />
            </Button>
          )}
        </MenuButton>
      </div>
    </>
  );
}

/**
 * The notes are independent, so one entry can show a reason, a block and a shortfall together. An
 * ineligible model without a `reason` is disabled with no explanation of that. The fields of
 * `installBlocked` are handed over as the values for its text.
 */
function Candidate({ candidate, freeBytes }: { candidate: LocalModelCandidate; freeBytes?: number }) {
  const { t } = useTranslation();
  const { entry, eligible, reason, installBlocked, totalBytes } = candidate;
  const shortfall = shortfallOf(candidate, freeBytes);
  return (
    <span className={styles.candidate}>
      {entry.displayName}
      <small>{inLine(entry.quant, entry.parameterLabel, formatByteSize(totalBytes))}</small>
      {!eligible && reason && <small>{describeReason(reason, t)}</small>}
      {installBlocked && <small>{t("settings:models.localInstall.installBlocked", installBlocked)}</small>}
      {shortfall > 0 && (
        <small>{t("settings:models.localInstall.wontFit", { short: formatByteSize(shortfall) })}</small>
      )}
    </span>
  );
}

/**
 * A memory reason carries two byte counts, the other kinds a list. For "gpu" the list is joined as
 * alternatives, so ["a", "b"] becomes "a or b"; otherwise it becomes "a, b". The kind is part of
 * the text's key, so a new kind needs a text of its own.
 */
const describeReason = (reason: NonNullable<LocalModelCandidate["reason"]>, t: Translate): string =>
  reason.kind === "memory"
    ? t("settings:models.localInstall.reason.memory", {
        required: formatByteSize(reason.requiredBytes),
        available: formatByteSize(reason.availableBytes),
      })
    : t(`settings:models.localInstall.reason.${reason.kind}`, {
        list: reason.required.join(reason.kind === "gpu" ? " or " : ", "),
      });
