/*
 * Shows what has been found out about the user: the progress and results of a background probe,
 * and cards with facts from the conversation. The probe part follows the probe's store through
 * work, results and removal, and its button stops, removes or restarts accordingly. The cards are
 * drawn from the findings passed in, with the newest last.
 */
import { useState } from "react";
import { useStore } from "zustand";
import type { ProbeStatus } from "../../../contract";
import { hostOffers } from "../../core";
import { useTranslation } from "../../i18n";
import { CheckIcon } from "../../kit";
import type { Probe } from "./createProbe";
import styles from "./Findings.module.css";
import type { TalkState } from "./OnboardingTalk";

type Stage = "scrape" | "search" | "scan";
/** Only users with an account have a public profile. */
const SHOWN_STAGES: readonly Stage[] = hostOffers("account")
  ? ["scrape", "search", "scan"]
  : ["search", "scan"];

/** Shows the progress and results of the background research. */
export function ProbeGlyph({ probe }: { probe: Probe }) {
  const { t } = useTranslation();
  const { isVisible, stages, snapshots, removal } = useStore(probe.store);
  // In a narrow window the list is above the conversation, so it starts closed to save space.
  const [isOpen, setOpen] = useState(() => innerWidth > 960);
  // Must stay below the hooks, because React needs the same hooks in each render.
  if (!isVisible) return null;
  // A stage without an entry counts as pending, so an empty record means that work is still to
  // come.
  const statusOf = (key: Stage) => stages[key] ?? "pending";
  const having = (status: ProbeStatus) => SHOWN_STAGES.filter((key) => statusOf(key) === status);
  const isAtWork = having("running").length + having("pending").length > 0;
  // The stage to name while work goes on: the first running one, else the last failed, the last
  // done or the first pending. With search done and scan pending it is search.
  const focus =
    having("running").at(0) ?? having("failed").at(-1) ?? having("done").at(-1) ?? having("pending")[0];
  function describe(key: Stage): string {
    const [label, status] = [t(`common:companion.probe.stages.${key}`), statusOf(key)];
    if (status === "failed" || status === "skipped") return t(`common:companion.probe.${status}`, { label });
    return status === "done" ? label : `${label}…`;
  }
  // Web values replace local ones with the same key. An undefined snapshot spreads to nothing.
  const { name, projectCount, topProjects = [], topicCount } = { ...snapshots.local, ...snapshots.web };
  // A count of 0 is falsy and passes through the && unchanged, so the filter drops its row just
  // like that of a missing name.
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
  // A removal replaces the progress text, hides the dots and offers a restart. Otherwise stop and
  // remove are the same call to probe.stop, labelled by whether work goes on; with no work and no
  // rows there is no button.
  return (
    <section role="status" aria-label={t("common:companion.probe.label")} className={styles.probe}>
      <h2>{t("common:companion.probe.heading")}</h2>
      <p
        title={t(
          `common:companion.probe.${statusOf("search") === "skipped" ? "tooltip" : "tooltipWithSearch"}`,
        )}
      >
        {isAtWork && !removal ? describe(focus) : t(`common:companion.probe.${removal ?? "done"}`)}
      </p>
      {!removal && (
        <div className={styles.dots}>
          {SHOWN_STAGES.map((key) => (
            <span
              key={key}
              role="img"
              aria-label={describe(key)}
              title={describe(key)}
              data-status={statusOf(key)}
            />
          ))}
        </div>
      )}
      {!isAtWork && rows.length > 0 && (
        <details open={isOpen} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
          <summary>{t(`common:companion.probe.${isOpen ? "hide" : "show"}`)}</summary>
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
        // The scan takes only a moment, so its undo button stays visible afterwards.
        (isAtWork || rows.length > 0) && (
          <button
            type="button"
            aria-label={isAtWork ? t("common:companion.probe.stopLabel") : undefined}
            onClick={probe.stop}
          >
            {t(isAtWork ? "common:buttons.stop" : "common:companion.probe.remove")}
          </button>
        )
      )}
    </section>
  );
}

/** The last facts that the conversation noted. The fourth card is the one that is disappearing. */
export function FindingsDeck({ findings }: Pick<TalkState, "findings">) {
  const { t } = useTranslation();
  return (
    <div className={styles.deck}>
      {findings.map(({ id, slot, value }, at) => {
        // A slot such as a.b.home_town gives home_town. Without a dot, lastIndexOf gives -1 and
        // the whole slot is kept.
        const name = slot.slice(slot.lastIndexOf(".") + 1);
        const text = typeof value === "string" ? value : JSON.stringify(value);
        // The newest finding gets depth 0, so three findings have 2, 1 and 0. Deeper cards are
        // hidden from screen readers.
        const depth = findings.length - 1 - at;
        // A value of one word is looked up as a translation and falls back to itself. Text with
        // spaces or punctuation is shown as it is.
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
