/*
 * Keeps the state of the host's research in a store and stands between the host and the
 * conversation. Progress reports fill `stages` and `snapshots`; the findings of a finished lane go
 * to the talk, and a note follows when the research is complete. The reports are subscribed to at
 * creation, before `run` can cause any, and `end` has to be called to stop them. Once `removal` is
 * set, reports are ignored until the next `run`.
 */
import { createStore } from "zustand";
import type { ProbeLane, ProbeSnapshot, ProbeStageKey, ProbeStatus } from "../../../contract";
import type { OnboardingTalk } from "./OnboardingTalk";

const COMPLETE_NOTE = `SYSTEM_STATUS: PROBE_COMPLETE. Background research just finished. ONLY the facts in your 'What I know about this user' section are real — use nothing else. If that section is empty or has no name and no role, SKIP this entirely: say nothing extra, just continue the conversation normally. Otherwise, at the next natural break (after the user's reply, before your next question), turn those real facts into a warm, genuine introduction in 1–2 sentences: lead with their NAME if you have it, mention a couple of the most meaningful things you actually know (their role/field, what they work on — not trivial tech details), and close with a real "nice to meet you, looking forward to helping with this." Make it feel like meeting a person, not reciting a scan. Template — the [bracketed] parts are placeholders to fill from the REAL facts only, never spoken literally: "Oh — [name], nice to properly meet you. I see you [real role / what they work on] — that's great context. I'm looking forward to helping with this." NEVER invent or guess a name, role, field, or company, and NEVER use any example or placeholder value — if you don't have a real fact for a slot, leave it out. Do NOT say "the background scan finished" or "I scanned your machine", do NOT pause the current question to interject — drop it in at the break, then continue.`;

interface ProbeState {
  isVisible: boolean;
  stages: { [Key in ProbeStageKey]?: ProbeStatus };
  snapshots: { [Lane in ProbeLane]?: ProbeSnapshot };
  /** set once the research was stopped: whether its findings have been deleted */
  removal?: "removing" | "removed" | "unconfirmed";
}

export type Probe = ReturnType<typeof createProbe>;

/** Follows the host's research about the user, and passes its findings to the conversation. */
export function createProbe(talk: OnboardingTalk) {
  const api = window.profileAPI;
  const store = createStore<ProbeState>(() => ({ isVisible: false, stages: {}, snapshots: {} }));
  const { getState, setState } = store;
  const unsubscribe = api.onProbeProgress((step) => {
    const { stages, snapshots, removal } = getState();
    // A late report would otherwise bring back findings that are being deleted, or pass them to
    // the model.
    if (removal) return;
    if (step.stage === "lane_stage")
      setState({
        stages: { ...stages, [step.stageKey]: step.status },
        snapshots: step.snapshot ? { ...snapshots, [step.lane]: step.snapshot } : snapshots,
      });
    else if (step.stage === "lane_ready") {
      // Sends the latest snapshot that the lane's earlier steps left in the store; a step without
      // a snapshot doesn't erase it. A lane that ended for another reason, or found nothing to
      // show, sends nothing.
      const snapshot = snapshots[step.lane];
      if (snapshot && step.reason === "done")
        talk.send(api.realtimeOnboardingDeliverProbeFindings, { lane: step.lane, snapshot });
    } else if (step.stage === "complete") talk.note(COMPLETE_NOTE);
  });

  // Ends in the same state as a confirmed `stop`, so reports of research that is still running are
  // ignored from then on.
  const stopForgetting = api.onForgotten(() => setState({ snapshots: {}, removal: "removed" }));

  /**
   * Shows what was found before the page was reloaded: it still goes to the model, and the user can still delete it.
   */
  async function recall(): Promise<void> {
    // Other sources can have facts under the same key, so only one that came from the research
    // counts.
    const read = async (name: string) =>
      (await api.getFactsByKey(`identity.${name}`)).find(({ source }) => source === "probe")?.value;
    const names = ["name", "projectCount", "topProjects", "topicCount"] as const;
    // One failed read rejects all of them, and then nothing is shown. The results keep the order
    // of `names`, so the value at index 1 belongs to "projectCount".
    const values = await Promise.all(names.map(read));
    const found = Object.fromEntries(names.map((name, at) => [name, values[at]]));
    if (values.some(Boolean))
      setState({ isVisible: true, stages: { search: "done", scan: "done" }, snapshots: { local: found } });
  }

  return {
    store,
    recall: () => recall().catch(() => {}),
    end(): void {
      unsubscribe();
      stopForgetting();
    },
    run(): void {
      // Clears `removal` as well, because otherwise an earlier stop would make this run's reports
      // go unheard.
      setState({ isVisible: true, stages: {}, snapshots: {}, removal: undefined });
      api.runProbe().catch(() => setState({ isVisible: false }));
    },
    async stop(): Promise<void> {
      // Set before the host is asked, so the findings disappear at once and no report is taken
      // while the deletion is under way.
      setState({ removal: "removing", snapshots: {} });
      const { conversationId = "" } = talk.store.getState();
      const answer = await api.realtimeOnboardingClearProbeFacts({ conversationId }).catch(() => undefined);
      // Only an explicit `ok` counts as removed. After a failed call or any other answer, the
      // facts may still exist, so the state says "unconfirmed".
      setState({ removal: answer?.ok ? "removed" : "unconfirmed" });
    },
  };
}
