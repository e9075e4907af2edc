/*
 * Builds the table of handlers that connects a window's requests to its spoken conversation, the
 * stored history, the settings and the unasked suggestions. `companion:start` picks a model and
 * opens a conversation for the page. Later requests find it through `talks`, either by page or by
 * conversation id. Suggestions and conversations meet in two places: a new conversation opens with
 * a pending suggestion, and a running one speaks it when the window acknowledges it. Many failures
 * come back as an answer with `ok: false`, so the window has to look at `ok`.
 */
import { basename, resolve } from "node:path";
import { isLocalEndpoint, normalizeCompanionConfig } from "../../../contract";
import type { RequestHandlers } from "../../channels";
import { followLinks, staysInside } from "../../disk/followLinks";
import { askOnce, NO_MODEL, talkingModel } from "../conversation/askOnce";
import { createPageConversations, wordsIn } from "../conversation/pageConversations";
import type { VoiceServices } from "../services";
import type { Companion } from "./createCompanion";
import { createNudges } from "./nudges";
import { readProjectContext } from "./projectContext";

const OK = { ok: true };
/**
 * The cut is made after the models of all providers are joined, so providers late in the list lose
 * theirs first.
 */
const MOST_MODELS = 150;
const GREETING_MS = 9000;

/** Answers the requests of Vantre's window about the companion, the assistant with which the user talks by voice. */
export function companionChannels(services: VoiceServices) {
  const { windows, settings, profile, known, hostModels, callModel } = services;
  // A function and not a value, so that whoever receives it reads the current settings at each
  // call, even in a conversation that began before a change.
  const config = () => normalizeCompanionConfig(settings.get("companionConfig"));
  const talks = createPageConversations<Companion>(windows);
  const nudges = createNudges(windows, config);
  const { shared } = talks;
  // Running conversations are told as well, since they may still hold what the user wants
  // forgotten.
  profile.onForget(() => {
    for (const talk of talks.all()) talk.forget();
  });

  const listModels = () =>
    hostModels
      .providers()
      .flatMap(({ id: providerId, models }) =>
        models.map(({ id: modelId, name }) => ({ providerId, modelId, name })),
      )
      .slice(0, MOST_MODELS);

  async function setAlwaysAllowed(actionId: string, isAllowed: boolean) {
    // The id is taken out first in both cases, so it can't be listed twice. With `["a", "b"]`,
    // allowing "a" gives `["b", "a"]`, and removing it gives `["b"]`.
    const others = config().alwaysAllowedActions.filter((id) => id !== actionId);
    await settings.set("companionConfig", {
      ...config(),
      alwaysAllowedActions: isAllowed ? [...others, actionId] : others,
    });
    return OK;
  }

  const requests = {
    "companion:start": async (page, start) => {
      // The model is chosen before anything is created, so a start without a usable model leaves
      // no conversation behind.
      const preset = talkingModel(start);
      if (!preset) return NO_MODEL;
      const { createCompanion } = await import("./createCompanion");
      const { conversationId, talk } = talks.start(page, (send) =>
        createCompanion({ ...services, config, listModels }, start, preset, send),
      );
      // A pending suggestion comes before the greeting. Without one, a conversation that continues
      // an earlier transcript opens silently, and a new one opens with `start.greeting`.
      const opening =
        nudges.withdraw()?.suggestionText ?? (start.priorTranscript.length ? "" : start.greeting);
      // The companion starts to speak only after this function has returned. Until then the window doesn't know the
      // `conversationId`, and would ignore what is said.
      if (opening) setImmediate(() => talk.conversation.say(opening));
      return { ok: true, conversationId };
    },
    "companion:append-audio": shared.appendAudio,
    "companion:submit-text": shared.submitText,
    "companion:force-commit": shared.commit,
    "companion:speculate": shared.speculate,
    "companion:cancel-speculation": shared.cancelSpeculation,
    "companion:realtime-cancel-response": shared.cancel,
    "companion:cancel-response": shared.cancel,
    "companion:wake-up": shared.wakeUp,
    "companion:end": shared.end,
    "companion:inject-status": talks.on<{ note: string; speak: boolean }>(
      ({ conversation }, { note, speak }) => conversation.note(wordsIn(note), speak),
    ),
    "companion:tool-result": talks.on<{ callId: string; output: unknown }>(
      ({ conversation }, { callId, output }) => {
        // If the result can't be matched to a call, the model still learns of it through a note.
        // The `false` means that it isn't asked to speak about it.
        if (!conversation.settleCall(callId, output))
          conversation.note(`SYSTEM_STATUS: An earlier action has ended: ${JSON.stringify(output)}`, false);
      },
    ),
    "companion:t3-status": (page, { status, actionId, errorMessage = "" }) => {
      // Without a conversation on this page there is nobody to tell, and the answer is still `OK`.
      // A declined action is also remembered in `refused`, for this conversation only.
      const talk = talks.of(page);
      if (status === "T3_DECLINED") talk?.refused.add(actionId);
      talk?.conversation.note(
        `SYSTEM_STATUS: ${status} ${actionId} ${errorMessage}\nTell the user briefly.`,
        true,
      );
      return OK;
    },
    "companion:request-recap": async (page, { conversationId }) => {
      // An unknown conversation and one without a recap give the same answer. An empty recap still
      // counts as success, since only `undefined` is a failure.
      const recap = await talks.find(page, conversationId)?.recap();
      return recap === undefined ? { ok: false } : { ok: true, data: { recap } };
    },
    "companion:read-history": (_page, { projectRoot }) => profile.talks.read(known.at(projectRoot)),
    "companion:add-to-history": async (_page, { projectRoot, ...news }) => {
      // `projectRoot` only selects the history and isn't part of the stored entry.
      await profile.talks.add(known.at(projectRoot), news);
      return OK;
    },
    "companion:clear-history": async (_page, { projectRoot }) => {
      // A conversation that is still running knows the old history, and would store a summary of it at its end.
      for (const talk of talks.all())
        if (talk.projectRoot === projectRoot) {
          // `forget` has to come before `breakOff`, because the end of a conversation is the
          // moment when its summary would be stored.
          talk.forget();
          talk.breakOff();
        }
      // Cleared last, after the conversations of this project have been broken off.
      await profile.talks.clear(known.at(projectRoot));
      return OK;
    },
    "companion:get-project-context": async (_page, { projectRoot }) => {
      const data = await readProjectContext(projectRoot);
      return data ? { ok: true, data } : { ok: false, error: `there is no folder ${projectRoot}` };
    },
    "companion:locate-file": async (_page, { projectRoot, path }) => {
      // Links are followed before the check, so a link inside the project is judged by the place
      // it points to. `resolve` lets `..` climb out and an absolute path replace the root: `/p`
      // with `../q/a.txt` becomes `/q/a.txt`, which then has to pass `staysInside`. The returned
      // name comes from the requested path, not from the link's target.
      const place = await followLinks(resolve(projectRoot, path));
      return (await staysInside(place, projectRoot))
        ? { ok: true, data: { path: place, name: basename(path) } }
        : { ok: false, error: `${path} is not in the project` };
    },
    "companion:generate-entry-greeting": async (_page, query) => {
      const preset = talkingModel(query);
      // The question contains facts about the user's project. If the user's active provider is
      // local, they go only to a local endpoint, and otherwise there is no greeting.
      if (!preset || (query.activeProviderIsLocal && !isLocalEndpoint(preset.apiEndpoint))) return NO_MODEL;
      const question = `Welcome the user to their new workspace in two short sentences, and suggest a first move.\n${JSON.stringify([query.facts, query.projectContext])}`;
      // A failed call, including one that runs into the time limit, becomes an answer with the
      // error's message and doesn't reject the request.
      return askOnce(callModel, preset, question, AbortSignal.timeout(GREETING_MS)).then(
        (text) => ({ ok: true, data: { text } }),
        (error: Error) => ({ ok: false, error: error.message }),
      );
    },
    "companion:config:merge": async (_page, patch) => {
      // The merge is shallow: a key in `patch` replaces the whole stored value. If `["a"]` is
      // stored as `alwaysAllowedActions` and the patch has `["b"]`, only "b" remains. Unlike
      // `setAlwaysAllowed`, this starts from the stored settings and not from the normalized ones.
      await settings.set("companionConfig", { ...(settings.get("companionConfig") as object), ...patch });
      return OK;
    },
    "companion:always-allow:list": () => ({ ok: true, data: config().alwaysAllowedActions }),
    "companion:always-allow:add": async (_page, id) => {
      // The id comes from the window, so `isKnownAction` must be asked before the rules are looked
      // up; an unknown id would have no rule to read. Removing an action needs no such check.
      const { COMPANION_ACTION_RULES, isKnownAction } = await import("../../../contract/companionActions");
      return isKnownAction(id) && COMPANION_ACTION_RULES[id].requiresConfirmation === "tier-2"
        ? setAlwaysAllowed(id, true)
        : { ok: false, error: `${id} can't be allowed for good.` };
    },
    "companion:always-allow:remove": (_page, id) => setAlwaysAllowed(id, false),
    "companion:list-models": () => ({ ok: true, data: listModels() }),
    "companion:get-active-nudge": () => ({ ok: true, data: { nudge: nudges.active() } }),
    "companion:nudge-acknowledged": (page, id) => {
      // During a conversation, an id that isn't the active suggestion's does nothing, so a late
      // acknowledgement can't make the companion speak a newer suggestion. A conversation that is
      // ending counts as none, because it could no longer say the suggestion.
      const talk = talks.of(page);
      // A nudge is a suggestion that the companion makes unasked. If a conversation is running, the companion says the
      // suggestion now. Otherwise the next conversation begins with it.
      if (!talk || talk.isEnding) nudges.acknowledge(id);
      else if (nudges.active()?.id === id) talk.conversation.say(nudges.withdraw()?.suggestionText ?? "");
      return OK;
    },
    "companion:observe-event": (page, turn) => {
      nudges.observeTurn(page, turn);
      return OK;
    },
    // The window may call these channels, but nothing in it uses their answers. So they do nothing.
    "companion:registry-invoke": () => OK,
    "companion:get-state": () => OK,
    "companion:list-features": () => OK,
    "companion:lookup-feature": () => OK,
    "companion:list-slash-commands": () => OK,
    "companion:list-mcp-servers": () => OK,
    "companion:push-renderer-state": () => OK,
    "companion:push-models": () => OK,
    "companion:build-system-prompt": () => OK,
    "companion:record-suggestion": () => OK,
    "companion:get-context-block": () => OK,
    "companion:get-recent-outcomes": () => OK,
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
