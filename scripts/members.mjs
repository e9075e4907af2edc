// Prints each function in the window that is a member of an object or class and has no caller, and fails if there is
// one.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";

/** These belong to the interface, though no view uses them yet. */
const OFFERED = `
  abortLLM chatAppendMessage chatClearChatBlocks chatClearChatFileDiffs chatClearChatHistory
  chatFlushAllMessages chatGetChatBlocks chatGetSaveState chatSaveChatBlocks chatSaveChatMessages
  chatSaveChatMessagesWithActivePath chatSaveSaveState checkImage clearHistorySinceMessage
  closeWindow codeMapChangedComponents codeMapComponentFiles codeMapComponentGraph codeMapConstellation
  codeMapExport codeMapSearch companionCancelResponse deleteForChat estimateTokensForTextBatch executeJS
  generatePatchInfo getAllTools getAppBehavior getArchivedPatches getAutoCommitEnabled getCommand
  getCommandsDirectory getContextBlock getEnabled getInstance getPaneCount getPatch getProfile
  getProjectContext getRecentOutcomes getRoots getSession getTaskByToolCallId getTempPath getTransientErrors
  getUserDataPath gitFetch handleDockerBuild handleDownloadExercises hasActiveWorkflow insertText
  offAutomationSendFollowupPrompt offPullProgress offRealtimeSpeechStarted
  offRealtimeSpeechStopped offRealtimeStateChange offSessionProgress offSessionStarted onFileAssociationOpen
  onFileEvent onPartial onProjectSummaryProgress onPullProgress onRealtimeOnboardingSkipProbe
  onRealtimeOnboardingSpeechStarted onRealtimeOnboardingSpeechStopped onRealtimeSpeechStarted
  onRealtimeSpeechStopped onRealtimeStateChange onRootsChanged onSessionProgress onTranscript pullImage
  realtimeClearAudio realtimeGetActiveSessions realtimeGetSessionState recordSuggestion removeAllListeners
  removeChatTurnOutcomeCommittedListener removeFileAssociationOpenListener removeFileEventListener
  removeListener removeOnData removeOnExit removeProgressListener removeProjectSummaryProgressListener
  removeStoreChangeListener requestPermission resetPanes resetToIdle
  sendTranscript setRoots setUserMessageLlmTextOverride studioGetRoot toggleTheme
  updateProjectSummary updateRetentionPolicy
`;
/** Functions that packages call. */
const OF_PACKAGES =
  "estimateSize footnoteDefinition footnoteReference getItemKey getScrollElement rangeExtractor";

/** Patterns for a line that begins such a function: in an interface, a class, or an object. */
const DECLARED = [
  /^ +(\w+)\??(?:<.*?>)?\(.*\): .*;$/,
  /^ +(?:private |async |get )*(?!if|for|while|switch|catch)(\w+)(?:<.*?>)?\(.*\)(?:: .*)? \{$/,
  /^ +(\w+): (?:async |request\(|message\(|bare\(|subscription\(|projected\(|\w+\.(?:add|remove),|(?:\(.*?\)|\w+)(?:: .*)? =>)/,
];

/**
 * Both sets hold bare names from the whole window, without their object or file. If two objects
 * have a member of the same name, one use of that name anywhere counts for both.
 */
const declared = new Set();
const used = new Set();
for (const path of readdirSync("window", { recursive: true })) {
  // Tests and their helpers are left out, so a function that only a test calls still counts as
  // having no caller.
  if (!/(?<!\.test)\.tsx?$/.test(path) || /\/testing\//.test(path)) continue;
  for (const line of readFileSync(join("window", path), "utf8").split("\n")) {
    // The first pattern that matches gives the name. On other lines the empty array leaves it
    // undefined, and the whole line counts as use.
    const [, name] = DECLARED.map((form) => line.match(form)).find(Boolean) ?? [];
    if (name) declared.add(name);
    // Only the first occurrence is removed, so a declaration isn't its own use. In "stop: () =>
    // stop()," the second "stop" remains and counts. Words in comments and strings count too, so a
    // mention is enough to keep a function off the list.
    for (const [word] of (name ? line.replace(name, "") : line).matchAll(/\w+/g)) used.add(word);
  }
}
/**
 * The list begins with a line break. Without trim, the split would give an empty name, which the
 * second check below would report.
 */
const known = new Set(`${OFFERED} ${OF_PACKAGES}`.trim().split(/\s+/));
/**
 * A name that has vanished from the code isn't declared and therefore isn't dead, which matters
 * for the listed names below.
 */
const isDead = (name) => declared.has(name) && !used.has(name);
/**
 * The check goes both ways. A dead function has to be listed, and a listed name has to be dead:
 * once it gets a caller or is removed, its entry must go too. So the lists can't hide a later
 * function of the same name.
 */
const breaches = [
  ...[...declared]
    .filter((name) => isDead(name) && !known.has(name))
    .map((name) => `${name}: nobody calls it`),
  ...[...known]
    .filter((name) => !isDead(name))
    .map((name) => `${name}: needs no place in this list any more`),
];
for (const breach of breaches) console.error(breach);
if (breaches.length > 0) process.exit(1);
