import { useStore } from "zustand";
import { useTranslation } from "../../i18n";
import { CheckIcon } from "../../kit";
import type { Probe } from "./createProbe";
import styles from "./Findings.module.css";
import type { TalkState } from "./OnboardingTalk";

const SHOWN_STAGES = ["scrape", "search", "scan"] as const;

/** How the background research stands, and what it found. */
export function ProbeGlyph({ probe }: { probe: Probe }) {
  const { t } = useTranslation();
  const { isVisible, stages, snapshots, removal } = useStore(probe.store);
  if (!isVisible) return null;
  const statusOf = (key: (typeof SHOWN_STAGES)[number]) => stages[key] ?? "pending";
  const focus = ["running", "pending"]
    .flatMap((status) => SHOWN_STAGES.filter((key) => statusOf(key) === status))
    .at(0);
  const { name, projectCount, topProjects = [], topicCount } = { ...snapshots.local, ...snapshots.web };
  const rows = [
    [t("common:companion.probe.name"), name],
    [
      t("common:companion.probe.projects", { count: projectCount ?? 0 }),
      projectCount &&
        t("common:companion.probe.found", {
          number: projectCount,
          names: topProjects.slice(0, 3).join(", "),
        }),
    ],
    [
      t("common:companion.probe.topics"),
      topicCount && t("common:companion.probe.signals", { number: topicCount }),
    ],
  ].filter(([, value]) => value);
  return (
    <section role="status" aria-label={t("common:companion.probe.label")} className={styles.probe}>
      <h2>{t("common:companion.probe.heading")}</h2>
      <p>
        {removal
          ? t(`common:companion.probe.${removal}`)
          : focus
            ? t(`common:companion.probe.${focus}`)
            : t("common:companion.probe.done")}
      </p>
      {!removal && (
        <div className={styles.dots}>
          {SHOWN_STAGES.map((key) => (
            <span key={key} data-status={statusOf(key)} />
          ))}
        </div>
      )}
      {!focus && rows.length > 0 && (
        <details open>
          <summary>{t("common:companion.probe.summary")}</summary>
          {rows.map(([label, value]) => (
            <p key={label}>
              <small>{label}</small>
              {value}
            </p>
          ))}
        </details>
      )}
      {removal ? (
        <button type="button" aria-label={t("common:companion.probe.restartLabel")} onClick={probe.run}>
          {t("common:companion.probe.restart")}
        </button>
      ) : (
        // The scan is over in a moment, so the way to undo it has to stay.
        (focus || rows.length > 0) && (
          <button
            type="button"
            aria-label={focus && t("common:companion.probe.stopLabel")}
            onClick={probe.stop}
          >
            {t(focus ? "common:buttons.stop" : "common:companion.probe.remove")}
          </button>
        )
      )}
    </section>
  );
}

/** The last facts that the conversation noted. A fourth card is the one that is leaving. */
export function FindingsDeck({ findings }: Pick<TalkState, "findings">) {
  const { t } = useTranslation();
  return (
    <div className={styles.deck}>
      {findings.map(({ id, slot, value }, at) => {
        const name = slot.slice(slot.lastIndexOf(".") + 1);
        const text = typeof value === "string" ? value : JSON.stringify(value);
        const depth = findings.length - 1 - at;
        return (
          <p key={id} className={styles.card} data-depth={depth} aria-hidden={depth > 0}>
            <small>
              <CheckIcon size={12} /> {t(`common:companion.slots.${name}.label`, name.replaceAll("_", " "))}
            </small>
            <b>{/^\w+$/.test(text) ? t(`common:companion.slots.${name}.${text}`, text) : text}</b>
          </p>
        );
      })}
    </div>
  );
}
