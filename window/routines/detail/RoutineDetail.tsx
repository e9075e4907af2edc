/*
 * Lays out the page of one routine: header with its actions, failure banner, facts, and the runs
 * with the result of one of them. The routine comes from the store if it is there, its triggers
 * from the props, and its runs from `useRoutineRuns`. One selection, held here, drives both
 * `LastRunCard` and `RunList`, which report back through the same setter. Editing and leaving are
 * left to the caller's callbacks.
 */
import { useState } from "react";
import { type RoutineWithTriggers, runsAgain } from "../../../contract";
import { useIsStudioMode } from "../../core";
import { useTranslation } from "../../i18n";
import {
  BranchIcon,
  Button,
  Chip,
  ClockIcon,
  ConfirmModal,
  EyeIcon,
  FolderIcon,
  ModelIcon,
  Muted,
  PencilIcon,
  PlayIcon,
  ReadingArea,
  Row,
  Stack,
  ToggleSwitch,
  TrashIcon,
  WarningIcon,
  WheelIcon,
} from "../../kit";
import { useStatusOf } from "../parts/archived";
import { BackLink, Card, InfoLine, SectionLabel } from "../parts/parts";
import { RunStatusPill } from "../parts/RunStatusPill";
import { AppChip, pressRunNow, useRoutineFacts } from "../parts/routineFacts";
import { useRoutinesStore } from "../stores/routinesStore";
import { formatCadence, summarizeTriggers } from "../texts/cadence";
import { projectDisplayName } from "../texts/labels";
import styles from "./detail.module.css";
import { LastRunCard } from "./LastRunCard";
import { RunList } from "./RunList";
import { useRoutineRuns } from "./useRoutineRuns";

/**
 * `onBack` serves the back link and is also called once the routine has been deleted.
 */
interface RoutineDetailProps extends RoutineWithTriggers {
  onBack(): void;
  onEdit(): void;
}

interface DeleteQuestionProps {
  name: string;
  onCancel(): void;
  onDelete(): void;
}

/** Asks before deleting a routine, which also deletes the reports of its runs. */
function DeleteQuestion({ name, onCancel, onDelete }: DeleteQuestionProps) {
  const { t } = useTranslation();
  // Cancel takes the focus, so pressing Enter straight away doesn't delete anything.
  const actions = (
    <>
      <Button autoFocus onClick={onCancel}>
        {t("common:buttons.cancel")}
      </Button>
      <Button variant="danger" onClick={onDelete}>
        {t("routines:detail.delete")}
      </Button>
    </>
  );
  // The modal gets the same `onCancel` as the button, so both ways of dismissing the question end
  // in one place.
  return (
    <ConfirmModal title={t("routines:detail.deleteTitle")} actions={actions} onCancel={onCancel}>
      <p>
        <strong>{name}</strong>
      </p>
      <p>{t("routines:detail.deleteBody")}</p>
    </ConfirmModal>
  );
}

export function RoutineDetail({ routine: loaded, triggers, onBack, onEdit }: RoutineDetailProps) {
  const { t } = useTranslation();
  // Taken without subscribing, because these are actions and not data to render. The subscription
  // for the routine itself follows below.
  const { setEnabled, deleteRoutine } = useRoutinesStore.getState();
  // Read from the store, because its copy shows a change of the switch before the host has responded.
  const routine = useRoutinesStore(({ routines }) => routines.find(({ id }) => id === loaded.id)) ?? loaded;
  const { id, name, description } = routine;
  const { model, app } = useRoutineFacts()(routine);
  const { runs, now, isLoaded, isStarting, isBusy } = useRoutineRuns(id);
  // Null means that no particular run is chosen and the newest is shown, including one that starts
  // later.
  const [selectedId, select] = useState<string | null>(null);
  const statusOf = useStatusOf();
  const [isDeleting, setDeleting] = useState(false);
  // With runs C, B, A and nothing selected, C is shown, and a new run D takes its place. With B
  // selected, B stays. If the selected run is no longer in the list, the newest is shown again.
  // With no runs at all this is undefined, and a placeholder card appears.
  const selected = runs.find((run) => run.id === selectedId) ?? runs.at(0);

  // Deleting is offered for a routine that belongs to no app or whose app is gone; for one with a
  // present app, the button is left out. In the placeholder card, `isStarting` is tested before
  // `isLoaded`, so a first run that is just starting isn't announced as "no runs yet".
  return (
    <div className={styles.detail}>
      {isDeleting && (
        <DeleteQuestion
          name={name}
          onCancel={() => setDeleting(false)}
          onDelete={async () => {
            // The question closes before the request starts, so it can't be confirmed twice. The
            // page is left only if the deletion reports success; otherwise the user stays on the
            // routine.
            setDeleting(false);
            if (await deleteRoutine(id)) onBack();
          }}
        />
      )}
      <BackLink data-testid="routine-detail-back" onClick={onBack}>
        {t("routines:detail.backToRoutines")}
      </BackLink>
      <Card>
        <div className={styles.top}>
          <h2>{name}</h2>
          <Row>
            <Button
              variant="primary"
              keepsFocus
              disabled={isBusy}
              onClick={() => {
                // Drops the selection first, so that the new run is shown as soon as it heads the
                // list. With an older run still selected, the card would stay on that one.
                select(null);
                void pressRunNow(id);
              }}
            >
              {!isBusy && <PlayIcon size={14} />}
              {t(isBusy ? "routines:detail.running" : "routines:detail.runNow")}
            </Button>
            <Button onClick={onEdit}>
              <PencilIcon size={14} />
              {t("routines:detail.edit")}
            </Button>
            {(!app || app.isGone) && (
              <Button variant="danger" onClick={() => setDeleting(true)}>
                <TrashIcon size={14} />
                {t("routines:detail.delete")}
              </Button>
            )}
            <ToggleSwitch
              checked={routine.enabled === 1}
              aria-label={t("routines:detail.toggleAriaLabel", { name })}
              onChange={(isOn) => setEnabled(id, isOn)}
            />
          </Row>
        </div>
        <Row>
          <RunStatusPill status={statusOf(routine, triggers, runs)} showLabel />
          {app && <AppChip {...app} />}
          {description && <Muted>{description}</Muted>}
        </Row>
        {app && (
          <InfoLine>
            {t(app.isGone ? "routines:appManaged.orphanBody" : "routines:appManaged.managedBody", {
              name: app.name ?? t("routines:appManaged.someInstalledApp"),
            })}
          </InfoLine>
        )}
      </Card>
      {routine.consecutive_failures > 0 && <FailureBanner routine={routine} triggers={triggers} />}
      <Facts routine={routine} triggers={triggers} model={model} />
      <Stack>
        <SectionLabel>
          {t("routines:detail.finalOutput")}
          <span className={styles.aside}>{t("routines:detail.finalOutputNote")}</span>
        </SectionLabel>
        <div className={styles.grid}>
          {selected ? (
            <LastRunCard runs={runs} run={selected} now={now} onSelectRun={select} />
          ) : (
            <Card>
              <Muted>
                {t(
                  isStarting
                    ? "routines:detail.starting"
                    : isLoaded
                      ? "routines:detail.noRunsYet"
                      : "routines:runHistory.loading",
                )}
              </Muted>
            </Card>
          )}
          <RunList
            routineId={id}
            runs={runs}
            selected={selected}
            now={now}
            isLoaded={isLoaded}
            isStarting={isStarting}
            onSelect={select}
          />
        </div>
      </Stack>
    </div>
  );
}

/**
 * Tells apart three cases: an enabled routine that will run again, an enabled one with no run to
 * come, and one that is switched off. With 3 failures and `enabled` at 1, the title is the failing
 * one with count 3 in the warning tone; with `enabled` at 0, the paused texts appear in the error
 * tone.
 */
function FailureBanner({ routine, triggers }: RoutineWithTriggers) {
  const { t } = useTranslation();
  const { enabled, consecutive_failures: count } = routine;
  const texts = enabled ? "failingBanner" : "pausedBanner";
  // Changes the detail text alone; the title and tone depend on `enabled`. A routine that is
  // switched off never counts as last here.
  const isLast = enabled && !runsAgain({ routine, triggers });
  return (
    <div role="alert" className={styles.banner} data-tone={enabled ? "warning" : "error"}>
      <WarningIcon />
      <div>
        <strong>{t(`routines:detail.${texts}.title`, { count })}</strong>
        <Muted>
          {t(isLast ? "routines:detail.failingBanner.isLast" : `routines:detail.${texts}.detail`)}
        </Muted>
      </div>
    </div>
  );
}

/**
 * Builds a list of rows first and renders them in one loop. A row whose text is empty or null is
 * dropped with its label, so the entries needn't check for themselves whether they apply.
 */
function Facts({ routine, triggers, model }: RoutineWithTriggers & { model: string | null }) {
  const { t } = useTranslation();
  const { target_project, target_branch, use_worktree, permission_mode, instructions } = routine;
  // Any other mode is shown as having full permission.
  const isReadOnly = permission_mode === "readonly";
  const isStudio = useIsStudioMode();
  // Without a target branch, the studio shows no branch, while elsewhere a text for the current
  // branch stands in.
  const branch = target_branch ?? (isStudio ? null : t("routines:detail.currentBranch"));
  // False when no worktree is used, so that the filter below removes it. Branch `main` with a
  // worktree gives `main`, a dot and the worktree text; in the studio with neither, the joined
  // text is empty and the row goes away.
  const worktree = use_worktree === 1 && t("routines:editor.worktreeOption");
  // `as const` keeps the labels as literal types, so the translation keys built from them can be
  // checked. The schedule's title lists one cadence per line, and with no triggers it becomes
  // undefined instead of an empty tooltip.
  const facts = [
    {
      label: "scheduleLabel",
      icon: ClockIcon,
      text: summarizeTriggers(triggers),
      title: triggers.map(formatCadence).join("\n") || undefined,
    },
    {
      label: "projectLabel",
      icon: FolderIcon,
      text: projectDisplayName(target_project),
      title: target_project ?? undefined,
    },
    {
      label: "branchLabel",
      icon: BranchIcon,
      text: [branch, worktree].filter(Boolean).join(" · "),
      title: undefined,
    },
    { label: "modelLabel", icon: ModelIcon, text: model, title: t("routines:detail.modelTitle", { model }) },
    {
      label: "permissionLabel",
      icon: isReadOnly ? EyeIcon : WheelIcon,
      text: t(`routines:editor.${isReadOnly ? "permissionReadOnly" : "permissionEverything"}`),
      title: undefined,
    },
  ] as const;
  // Instructions stand apart from the loop because they need a reading area rather than a chip.
  // Instructions made up of whitespace are left out.
  return (
    <dl className={styles.facts}>
      {facts.map(
        ({ label, icon, text, title }) =>
          text && (
            <div key={label}>
              <dt>{t(`routines:detail.${label}`)}</dt>
              <dd>
                <Chip icon={icon} title={title}>
                  {text}
                </Chip>
              </dd>
            </div>
          ),
      )}
      {instructions.trim() && (
        <div className={styles.instructions}>
          <dt>{t("routines:editor.instructionsLabel")}</dt>
          <dd>
            <ReadingArea className={styles.text}>{instructions.trim()}</ReadingArea>
          </dd>
        </div>
      )}
    </dl>
  );
}
