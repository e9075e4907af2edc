import { normalizeCompanionConfig, type ProbeLane, type ProbeSnapshot } from "../../../contract";
import type { RequestHandlers } from "../../channels";
import { NO_MODEL } from "../conversation/askOnce";
import { createPageConversations, wordsIn } from "../conversation/pageConversations";
import type { VoiceServices } from "../services";
import type { Onboarding } from "./createOnboarding";
import { startProbe } from "./probe";
import { createUnopened } from "./unopened";

const OK = { ok: true };
const NO_PAUSE = { ok: false, error: "A probe takes seconds: it can be skipped, but not paused." };

/**
 * Answers the requests of Vantre's window during the onboarding, the conversation in which a new user introduces
 * themselves. Meanwhile a probe gathers facts about them: it looks at the projects on their disk, and searches the web
 * for their name.
 */
export function onboardingChannels(services: VoiceServices) {
  const { windows, settings, vault, profile } = services;
  const talks = createPageConversations<Onboarding>(windows);
  const unopened = createUnopened(settings);
  const { shared } = talks;
  /** the probe of each page; a page is one loaded window of Vantre */
  const probes = new Map<string, ReturnType<typeof startProbe>>();
  /** a token for the newest probe of each page, so that the page no longer gets the progress of an earlier probe */
  const newest = new Map<string, object>();
  function stopProbe(pageId: string): void {
    probes.get(pageId)?.skip("web");
    probes.get(pageId)?.skip("local");
  }
  windows.onPageGone(({ pageId }) => {
    stopProbe(pageId);
    probes.delete(pageId);
    newest.delete(pageId);
  });
  profile.onForget(() => {
    for (const pageId of probes.keys()) stopProbe(pageId);
    for (const talk of talks.all()) talk.forget();
  });

  const mayProbe = () => normalizeCompanionConfig(settings.get("companionConfig")).enableBackgroundProfiling;
  const searchKey = () => (vault.failure ? undefined : vault.serviceKey("braveSearch"));

  const requests = {
    "profile:realtime-onboarding-start": async (page, start) => {
      const preset = start.mainPreset;
      if (!preset) return NO_MODEL;
      const { createOnboarding } = await import("./createOnboarding");
      const { conversationId, talk } = talks.start(page, (send) =>
        createOnboarding(services, start, preset, send, () => stopProbe(page.pageId)),
      );
      return { ok: true, conversationId, resumed: talk.resumed };
    },
    "profile:realtime-onboarding-append-audio": shared.appendAudio,
    "profile:realtime-onboarding-submit-text": shared.submitText,
    "profile:realtime-onboarding-force-commit": shared.commit,
    "profile:realtime-onboarding-speculate": shared.speculate,
    "profile:realtime-onboarding-cancel-speculation": shared.cancelSpeculation,
    "profile:realtime-onboarding-cancel-response": shared.cancel,
    "profile:realtime-onboarding-wake-up": shared.wakeUp,
    "profile:realtime-onboarding-end": shared.end,
    "profile:realtime-onboarding-inject-status": talks.on<{ note: string; speak: boolean }>(
      (talk, { note, speak }) => talk.note(wordsIn(note), speak),
    ),
    "profile:realtime-onboarding-set-output-mode": talks.on<{ mode: "hear" | "read" }>((talk, { mode }) =>
      talk.setOutputMode(mode),
    ),
    "profile:realtime-onboarding-tool-result": talks.on<{ callId: string; output: unknown }>(
      (talk, { callId, output }) => talk.toolResult(callId, output),
    ),
    "profile:realtime-onboarding-deliver-probe-findings": talks.on<{
      lane: ProbeLane;
      snapshot: ProbeSnapshot;
    }>((_talk, { lane, snapshot }, { pageId }) => {
      const probe = probes.get(pageId);
      if (!probe || probe.isSkipped(lane)) return;
      const found = Object.entries(snapshot).filter(([, value]) =>
        Array.isArray(value) ? value.length : value,
      );
      return Promise.all(
        found.map(([name, value]) =>
          profile.put({ key: `identity.${name}`, value, userConfirmed: false, source: "probe" }),
        ),
      );
    }),
    "profile:realtime-onboarding-clear-probe-facts": talks.on(async (talk, _input, { pageId }) => {
      stopProbe(pageId);
      const removed = await profile.remove(({ source }) => source === "probe");
      const texts = removed.flatMap(({ value }) => value).filter((value) => typeof value === "string");
      const names = removed.flatMap(({ key, value }) =>
        key === "identity.name" ? String(value).split(" ") : [],
      );
      await talk.strike([...texts, ...names].filter((word) => word.length > 2));
    }),
    "profile:runProbe": (page) => {
      const { pageId } = page;
      stopProbe(pageId);
      const token = {};
      newest.set(pageId, token);
      probes.set(
        pageId,
        startProbe(mayProbe(), searchKey(), (step) => {
          if (newest.get(pageId) === token) windows.send(page, "profile:probeProgress", step);
        }),
      );
      return OK;
    },
    "profile:describeProbe": () => ({ searchesWeb: mayProbe() && Boolean(searchKey()) }),
    "profile:skipLane": ({ pageId }, { lane }) => {
      probes.get(pageId)?.skip(lane);
      return OK;
    },
    "profile:pauseLane": () => NO_PAUSE,
    "profile:resumeLane": () => NO_PAUSE,
    "profile:setupWorkspace": async (page, { modelPreset, q1Answer }) => {
      const talk = talks.of(page);
      const { setupWorkspace } = await import("./setupWorkspace");
      const made = await setupWorkspace(services, modelPreset, wordsIn(q1Answer), unopened);
      const folder = made.decision?.projectPath;
      if (folder) talk?.whenOver((isComplete) => unopened.settle(folder, isComplete));
      return made;
    },
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
