import { normalizeCompanionConfig, type ProbeLane, type ProbeSnapshot } from "../../../contract";
import type { RequestHandlers } from "../../channels";
import type { Services } from "../../families";
import { NO_MODEL } from "../conversation/askOnce";
import { createPageConversations } from "../conversation/pageConversations";
import { createOnboarding, type Onboarding } from "./createOnboarding";
import { startProbe } from "./probe";
import { setupWorkspace } from "./setupWorkspace";

const OK = { ok: true };
const NO_PAUSE = { ok: false, error: "A probe takes seconds: it can be skipped, but not paused." };

export function onboardingChannels(services: Services) {
  const { windows, settings, vault, profile } = services;
  const talks = createPageConversations<Onboarding>(windows);
  const { shared } = talks;
  let probe: ReturnType<typeof startProbe> | undefined;
  /** names the probe whose steps are still told */
  let newest: object | undefined;
  function stopProbe(): void {
    probe?.skip("web");
    probe?.skip("local");
  }
  profile.onForget(() => {
    stopProbe();
    for (const { conversation } of talks.all()) conversation.forget();
  });

  const mayProbe = () => normalizeCompanionConfig(settings.get("companionConfig")).enableBackgroundProfiling;
  const searchKey = () => (vault.failure ? undefined : vault.serviceKey("braveSearch"));

  const requests = {
    "profile:realtime-onboarding-start": (page, start) => {
      const preset = start.mainPreset;
      if (!preset) return NO_MODEL;
      const { conversationId, talk } = talks.start(page, (send) =>
        createOnboarding(services, start, preset, send, stopProbe),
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
      (talk, { note, speak }) => talk.note(note, speak),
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
    }>((_talk, { lane, snapshot }) => {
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
    "profile:realtime-onboarding-clear-probe-facts": talks.on(async ({ conversation }) => {
      stopProbe();
      const removed = await profile.remove(({ source }) => source === "probe");
      const texts = removed.flatMap(({ value }) => value).filter((value) => typeof value === "string");
      const names = removed.flatMap(({ key, value }) =>
        key === "identity.name" ? String(value).split(" ") : [],
      );
      conversation.strike([...texts, ...names].filter((word) => word.length > 2));
    }),
    "profile:runProbe": (page) => {
      stopProbe();
      const token = {};
      newest = token;
      probe = startProbe(mayProbe(), searchKey(), (step) => {
        if (newest === token) windows.send(page, "profile:probeProgress", step);
      });
      return OK;
    },
    "profile:describeProbe": () => ({ searchesWeb: mayProbe() && Boolean(searchKey()) }),
    "profile:skipLane": (_page, { lane }) => {
      probe?.skip(lane);
      return OK;
    },
    "profile:pauseLane": () => NO_PAUSE,
    "profile:resumeLane": () => NO_PAUSE,
    "profile:setupWorkspace": (_page, { modelPreset, q1Answer }) =>
      setupWorkspace(services, modelPreset, q1Answer),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
