/*
 * Lists the work that connects a starting window's stores and listeners to their sources. Each
 * entry pairs a `begin` function with the window roles it applies to and the message for its
 * failure; two entries also set the level to "warn". Steps for `WITH_CHATS` apply to the main
 * window and to the routine executor, those for `MAIN` to the main window alone. Importing the
 * module already creates the notification dispatcher, but nothing is started until a step's
 * `begin` is called.
 */
import { initAppNotificationListener } from "../../apps";
import { listenForBenchmarks } from "../../benchmarks";
import { askBeforeLeaving } from "../../bridge";
import { followBrowser } from "../../browser";
import { followPermissionModes, followRemovedChats, followSentDrafts } from "../../chat";
import { followForgetting } from "../../companion";
import { followStops, usePromptSuggestionStore } from "../../composer";
import { registerAgents } from "../../engine";
import { followSkills } from "../../extensions";
import { ignoreStrayClicks, keepFocus } from "../../kit";
import { useNotificationQueueStore, useTaskRegistryStore } from "../../notices";
import { followRoutines, listenForRuns } from "../../routines";
import { useStudioProjectsStore } from "../../studio";
import { followTaskGraphs } from "../../taskgraph";
import { followAgents } from "../../transcript";
import { followSpeech } from "../../voice";
import { followEditorRequests, followProjectFiles, markBackgroundChats } from "../../workspace";
import { countRunningWork } from "../app/projectSwitch";
import { NotificationDispatcher } from "../notifications/NotificationDispatcher";
import { forgetEndedStreams } from "../start/forgetEndedStreams";
import type { StartStep, WindowRole } from "../start/initStores";
import { noteModelCompatibility } from "../start/noteModelCompatibility";
import { repairProjectStorageKeys } from "../start/repairProjectStorageKeys";
import { restCaret } from "../start/restCaret";
import { startWarmPromptPublisher } from "../start/warmPromptPublisher";

/**
 * Steps with this role deal with what only the main window has to follow, such as the editor's
 * files, the focus, the caret and drafts sent elsewhere.
 */
const MAIN: WindowRole[] = ["main"];
/** the pages in which chats run */
const WITH_CHATS: WindowRole[] = ["main", "routine-executor"];

/**
 * Created once per page, when the module is loaded, and shared by every run of the step that
 * starts it. It does no dispatching before `start` is called.
 */
const notificationDispatcher = new NotificationDispatcher();

/**
 * Steps that connect the stores when a window starts. The notification queue must come before the dispatcher, which
 * reads the queue's state.
 */
export const START_STEPS: readonly StartStep[] = [
  {
    // `void` discards the result of the call, so `begin` returns undefined. The steps that pass a
    // function directly, such as `markBackgroundChats`, hand that function's own return value to
    // the caller instead.
    begin: () => void repairProjectStorageKeys(),
    roles: WITH_CHATS,
    failure: "[initStores] Failed to migrate project storage keys",
  },
  {
    begin: markBackgroundChats,
    roles: MAIN,
    failure: "[initStores] Failed to register background chat status",
  },
  {
    begin: followProjectFiles,
    roles: WITH_CHATS,
    failure: "[initStores] Failed to follow the project's files",
  },
  { begin: followEditorRequests, roles: MAIN, failure: "[initStores] Failed to follow the editor's files" },
  { begin: followBrowser, roles: MAIN, failure: "[initStores] Failed to follow the browser" },
  { begin: startWarmPromptPublisher, roles: MAIN, failure: "[main] Failed to start warm prompt publisher" },
  { begin: followForgetting, roles: MAIN, failure: "[initStores] Failed to follow the profile" },
  { begin: followSpeech, roles: MAIN, failure: "[initStores] Failed to follow the speech services" },
  { begin: registerAgents, roles: WITH_CHATS, failure: "[initStores] Failed to register agents" },
  {
    // The store is looked up inside the arrow function, so its state is read when the step begins
    // and not when this module is imported.
    begin: () => void useTaskRegistryStore.getState().initListener(),
    roles: WITH_CHATS,
    failure: "[initStores] Failed to init task registry listener",
  },
  {
    // Has the same roles as the dispatcher's step below. If a role were removed here but not
    // there, that page would start a dispatcher whose queue was never connected.
    begin: () => void useNotificationQueueStore.getState().initListener(),
    roles: WITH_CHATS,
    failure: "[initStores] Failed to init notification queue listener",
  },
  {
    // Wrapped in an arrow function so that `start` is called on the dispatcher. Passing
    // `notificationDispatcher.start` itself would lose its `this`.
    begin: () => void notificationDispatcher.start(),
    roles: WITH_CHATS,
    failure: "[initStores] Failed to start notification dispatcher",
  },
  {
    // `applyUpdate` is read from the store once, when the step begins, and that same function then
    // serves as the listener. It is registered without a wrapper, so it receives the arguments of
    // the event as they come.
    begin: () => void window.shortcutsAPI.onUpdated(usePromptSuggestionStore.getState().applyUpdate),
    roles: MAIN,
    failure: "[initStores] Failed to follow the suggested prompts",
  },
  {
    // The inner function counts anew whenever it is called, so the answer reflects the work
    // running at that moment: a count of 0 gives false, a count of 1 or more gives true. Passing a
    // number computed here would fix the answer at startup. There is no `void`, so what
    // `askBeforeLeaving` returns is handed on.
    begin: () => askBeforeLeaving(() => countRunningWork() > 0),
    roles: MAIN,
    failure: "[initStores] Failed to watch over the running replies",
  },
  { begin: followStops, roles: WITH_CHATS, failure: "[initStores] Failed to follow stops by other windows" },
  {
    begin: followPermissionModes,
    roles: WITH_CHATS,
    failure: "[initStores] Failed to follow the chats' modes",
  },
  { begin: followRemovedChats, roles: MAIN, failure: "[initStores] Failed to follow deleted chats" },
  { begin: followSentDrafts, roles: MAIN, failure: "[initStores] Failed to follow drafts sent elsewhere" },
  { begin: keepFocus, roles: MAIN, failure: "[initStores] Failed to watch over the focus" },
  { begin: ignoreStrayClicks, roles: MAIN, failure: "[initStores] Failed to watch over double clicks" },
  { begin: restCaret, roles: MAIN, failure: "[initStores] Failed to watch over the caret" },
  { begin: followTaskGraphs, roles: MAIN, failure: "[initStores] Failed to follow the task graphs" },
  {
    // Requests the list once at startup. This step registers no listener, so later changes to the
    // projects need their own refresh.
    begin: () => void useStudioProjectsStore.getState().refresh(),
    roles: WITH_CHATS,
    failure: "[initStores] Failed to list the studio's projects",
  },
  { begin: followSkills, roles: WITH_CHATS, failure: "[initStores] Failed to follow the skills" },
  {
    begin: initAppNotificationListener,
    roles: MAIN,
    failure: "[initStores] Failed to init app notification listener",
  },
  { begin: followAgents, roles: WITH_CHATS, failure: "[initStores] Failed to follow the agents' requests" },
  { begin: listenForRuns, roles: WITH_CHATS, failure: "Failed to register routines executor listener" },
  { begin: listenForBenchmarks, roles: MAIN, failure: "[initStores] Failed to listen for benchmarks" },
  { begin: followRoutines, roles: MAIN, failure: "[initStores] Failed to init routines listener" },
  {
    begin: forgetEndedStreams,
    roles: WITH_CHATS,
    failure: "initStores: failed to register streamRegistry cleanup listener",
    level: "warn",
  },
  {
    // The listener drops the event and passes on the response alone, because
    // `noteModelCompatibility` takes the response as its first argument.
    begin: () => void window.hostAPI.onLLMResponse((_event, response) => noteModelCompatibility(response)),
    roles: WITH_CHATS,
    failure: "initStores: failed to register model-compatibility listener",
    level: "warn",
  },
];
