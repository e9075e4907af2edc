/*
 * Lays out the list of routines below the draft box, with templates, placeholders or an empty
 * state as needed. `RoutineListView` loads the store and picks between these. `Routines` takes the
 * list from the store, gets the triggers and runs for it from `useTimesAndRuns`, and passes them
 * on to the cards. Up to six routines make a plain list; from the seventh on, it's searchable and
 * in sections.
 */
import { type ReactNode, startTransition, useDeferredValue, useEffect, useState } from "react";
import type { Routine, RoutineRun, RoutineTrigger } from "../../../contract";
import { useTranslation } from "../../i18n";
import {
  Badge,
  ChevronRightIcon,
  EmptyState,
  Muted,
  ScheduleIcon,
  SearchBox,
  Stack,
  useNow,
} from "../../kit";
import { useStatusOf } from "../parts/archived";
import { Card, InfoLine, SectionLabel, Skeleton } from "../parts/parts";
import { useRoutineFacts } from "../parts/routineFacts";
import { useRoutinesStore } from "../stores/routinesStore";
import type { RoutineDraft } from "../stores/routinesView";
import { projectDisplayName } from "../texts/labels";
import { DraftBox } from "./DraftBox";
import styles from "./list.module.css";
import { RoutineCard } from "./RoutineCard";
import { RoutineTemplates } from "./RoutineTemplates";
import { ROUTINE_TEMPLATES } from "./templates";
import { useCardRun } from "./useCardRun";

/** A longer list is divided into sections and gets a search field. */
const FEW = 6;

/**
 * Also the order on screen. A routine whose status is none of these gets no card, even in a short
 * list.
 */
const GROUPS = [
  { status: "failing", title: "routines:list.sectionAttention" },
  { status: "active", title: "routines:list.sectionActive" },
  { status: "paused", title: "routines:list.sectionPaused" },
] as const;

interface RoutineListViewProps {
  onNew(draft: RoutineDraft): void;
  onOpenDetail(routineId: string): void;
}

export function RoutineListView({ onNew, onOpenDetail }: RoutineListViewProps) {
  const { t } = useTranslation();
  // Selects a boolean, so the store makes this view render again when the list becomes empty or
  // stops being so, not with each change to a routine.
  const hasRoutines = useRoutinesStore(({ routines }) => routines.length > 0);
  // Tells an empty list from one that hasn't arrived yet. Routines already in the store are shown
  // without waiting for this.
  const [isLoaded, setLoaded] = useState(false);
  useEffect(
    () =>
      void useRoutinesStore
        .getState()
        .load()
        .then(() => setLoaded(true)),
    [],
  );

  return (
    <div className={styles.list}>
      <DraftBox onNew={onNew} />
      {hasRoutines && (
        <>
          <Section
            title={t("routines:list.startFromTemplate")}
            count={ROUTINE_TEMPLATES.length}
            startsOpen={false}
          >
            <RoutineTemplates onNew={onNew} />
          </Section>
          <Routines onOpenDetail={onOpenDetail} />
        </>
      )}
      {!hasRoutines && !isLoaded && (
        <Stack>
          <SectionLabel>{t("routines:list.yourRoutines")}</SectionLabel>
          {["40%", "55%", "30%"].map((width) => (
            <Card key={width}>
              <Skeleton style={{ width }} />
              <Skeleton />
            </Card>
          ))}
        </Stack>
      )}
      {!hasRoutines && isLoaded && (
        <>
          <EmptyState
            icon={ScheduleIcon}
            title={t("routines:list.emptyTitle")}
            detail={t("routines:list.emptyBody")}
          />
          <Stack>
            <SectionLabel>{t("routines:list.orStartFromTemplate")}</SectionLabel>
            <RoutineTemplates onNew={onNew} />
          </Stack>
        </>
      )}
      <InfoLine>{t("routines:list.infoBanner")}</InfoLine>
    </div>
  );
}

/**
 * Reads triggers and runs together, so that the cards are updated in one go. While a new read is
 * under way, the previous result stays in use. `readAt` is 0 until the first one is in.
 */
function useTimesAndRuns(routines: Routine[]) {
  const [read, setRead] = useState({
    triggers: new Map<string, RoutineTrigger[]>(),
    runs: [] as RoutineRun[],
    readAt: 0,
  });
  useEffect(() => {
    // Becomes false when the list changes or the view goes away, so that a slow earlier read can't
    // overwrite a later one.
    let isCurrent = true;
    const { getDetail, peekRuns } = useRoutinesStore.getState();
    void Promise.all([peekRuns(), ...routines.map(({ id }) => getDetail(id))]).then(([runs, ...details]) => {
      // A routine without a detail gets no entry, so its card receives `undefined`, just as while
      // loading.
      const triggers = new Map(
        details.flatMap((detail) => (detail ? [[detail.routine.id, detail.triggers]] : [])),
      );
      if (isCurrent) startTransition(() => setRead({ triggers, runs, readAt: Date.now() }));
    });
    return () => {
      isCurrent = false;
    };
  }, [routines]);
  return read;
}

const NONE: Routine[] = [];

function Routines({ onOpenDetail }: Pick<RoutineListViewProps, "onOpenDetail">) {
  const { t } = useTranslation();
  const listed = useRoutinesStore((state) => state.routines);
  const isMany = listed.length > FEW;
  const [search, setSearch] = useState("");
  const { triggers, runs, readAt } = useTimesAndRuns(listed);
  // Renders a long list with low priority, and only after the times are loaded, so that the window doesn't freeze.
  const deferred = useDeferredValue(listed);
  // Until the first read is in, a long list counts as empty, and its sections hide because their
  // count is 0.
  const many = readAt ? deferred : NONE;
  const routines = isMany ? many : listed;
  // Empty for a short list, which has no search field. Otherwise, a search left over from when the
  // list was longer would go on hiding cards. An empty query matches each routine.
  const query = useDeferredValue(isMany ? search.trim().toLowerCase() : "");
  // This can lag behind the read. The cards then get `readAt` instead, through `Math.max`, so that
  // times aren't counted from a moment before the triggers were fetched.
  const now = useDeferredValue(useNow(30_000));
  const factsOf = useRoutineFacts();
  const statusOf = useStatusOf();
  const { pending, run } = useCardRun();

  const matching = routines.filter(({ name, target_project }) =>
    [name, projectDisplayName(target_project)].some((text) => text.toLowerCase().includes(query)),
  );
  // Sections go by the status found from the routine alone, so sorting into them needs no
  // triggers. The status on the card also takes in triggers and runs, so it needn't be the same.
  const groups = GROUPS.map((group) => ({
    ...group,
    cards: matching
      .filter((routine) => statusOf(routine) === group.status)
      .map((routine) => (
        <RoutineCard
          key={routine.id}
          routine={routine}
          status={statusOf(routine, triggers.get(routine.id), runs)}
          triggers={triggers.get(routine.id)}
          now={Math.max(now, readAt)}
          factsOf={factsOf}
          isPending={pending.has(routine.id)}
          onRun={run}
          onOpenDetail={onOpenDetail}
        />
      )),
  }));

  // Without sections, the cards still keep the order of `GROUPS`: failing, active, paused.
  if (!isMany)
    return (
      <Stack>
        <SectionLabel>{t("routines:list.yourRoutines")}</SectionLabel>
        {groups.flatMap(({ cards }) => cards)}
      </Stack>
    );
  return (
    <>
      <SearchBox
        type="search"
        label={t("routines:list.searchAria")}
        placeholder={t("routines:list.searchPlaceholder")}
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      {query && matching.length === 0 && (
        <Muted role="status">{t("routines:list.noMatch", { query: search })}</Muted>
      )}
      {groups.map(({ status, title, cards }) => (
        <Section
          key={status}
          title={t(title)}
          count={cards.length}
          tone={status === "failing" ? "error" : undefined}
          startsOpen={status !== "paused"}
        >
          {cards}
        </Section>
      ))}
    </>
  );
}

interface SectionProps {
  title: string;
  /** the section is hidden if this is 0 */
  count: number;
  tone?: "error";
  /**
   * Read only when the section mounts; after that, the user's clicks decide.
   */
  startsOpen: boolean;
  children: ReactNode;
}

/**
 * A section with no cards stays mounted and renders nothing, so it remembers whether it's open.
 * One that the user closed is still closed after a search has emptied it and been cleared. The
 * cards of a closed section aren't mounted, which keeps a long list cheap.
 */
function Section({ title, count, tone, startsOpen, children }: SectionProps) {
  const [isOpen, setOpen] = useState(startsOpen);
  // Has to come after `useState`, because hooks must run in each render.
  if (count === 0) return null;
  return (
    <Stack>
      <SectionLabel>
        <button
          type="button"
          className={styles.sectionHead}
          aria-expanded={isOpen}
          onClick={() => startTransition(() => setOpen(!isOpen))}
        >
          <ChevronRightIcon size={14} />
          {title} <Badge tone={tone}>{count}</Badge>
        </button>
      </SectionLabel>
      {isOpen && children}
    </Stack>
  );
}
