/*
 * Gives the window plain functions for the host's project features by binding channel names to the
 * helpers passed in as Channels. Most members are such bound functions unchanged; the rest adapt
 * their arguments first, by filling in defaults, packing positional arguments into an object or
 * choosing a way of transfer. Members wrapped in guarded or rejecting have a check in front of the
 * request, while plain requests pass on what they get. Events come either as an add and remove
 * pair from one shared object, or as a single function made by subscription or rawSubscription.
 * This code remembers no current project between calls.
 */
import type { CodeMapPosition, Events, PictureProblem, SavedMedia } from "../../../contract";
import { guarded, requireNonBlank } from "../blankGuard";
import type { Channels, RawEventListener } from "../channels";
import { uploadMedia } from "../uploadMedia";

/**
 * Takes the payload type from the contract's listener signature, so the filter below follows the
 * contract when the event changes.
 */
type ProjectEvent = Parameters<Events["project-opened"]>[0];

/** The project on disk: files, search, media, change snapshots, source control and the code map. */
export function fileMembers({ request, message, bare, byListener, rawSubscription, subscription }: Channels) {
  // Each of these objects supplies both the add and the remove member of one event. They are
  // created once per call of fileMembers, and both members must keep coming from the same object,
  // so that a listener is removed where it was added.
  const fileChange = bare("file-change");
  const association = bare("file-association-open");
  const tokenUpdate = bare("token-count-update");
  const tokenComplete = bare("token-count-complete");
  const tokenError = bare("token-count-error");
  const summary = bare("project-summary-progress");
  const refreshTree = message("force-refresh-tree");
  // Kept apart from the returned object because updateProjectSummary wraps it and doesn't pass its
  // promise on.
  const updateSummary = guarded(request("update-project-summary"));
  // Both extract members share this function and differ only in whether the object they send holds
  // data or sourcePath.
  const extract = request("attachment:extract");
  const saveBytes = request("media:saveBuffer");
  // What receives the events is the wrapper made here, not the function that the caller holds. A
  // listener must therefore be removed through the same projectEvents object that added it.
  const projectEvents = byListener(
    "project-opened",
    (listener: RawEventListener<"project-opened">): RawEventListener<"project-opened"> =>
      (event, payload: ProjectEvent) => {
        // Payloads of other types are dropped silently. If the payload is null or undefined, the
        // optional chaining gives undefined, which matches neither name, so the listener isn't
        // called. A payload with the type "switch-project" does get through, although the channel
        // is called project-opened.
        if (payload?.type === "project-opened" || payload?.type === "switch-project")
          listener(event, payload);
      },
  );

  return {
    readFileContent: guarded(request("read-file-content")),
    readFileAsDataUrl: guarded(request("read-file-as-data-url")),
    writeFileContent: guarded(request("write-file-content")),
    getFileLastModified: guarded(request("get-file-last-modified")),
    getFileSize: guarded(request("get-file-size")),
    directoryExists: guarded(request("directory-exists")),
    readDirectory: guarded(request("read-directory")),
    getDirectoryTree: guarded(request("read-directory")),
    openFolderDialog: request("open-folder-dialog"),
    folderPicker: {
      list: request("folder-picker:list"),
      onOpen: subscription("folder-picker:open"),
      picked: message("folder-picker:picked"),
    },
    setProjectDir: guarded(request("set-project-dir")),
    watchFile: guarded(request("watch-file")),
    getLastClosedProject: request("get-last-closed-project"),
    // The channel takes an object, so "/work/app" is sent as { path: "/work/app" }.
    forceRefreshTree: (path: string): void => refreshTree({ path }),
    openPath: guarded(request("os:open-path")),
    revealItemInFolder: guarded(request("os:reveal-item")),
    copyFileToClipboard: guarded(request("os:copy-to-clipboard")),
    onFileChange: fileChange.add,
    removeFileChangeListener: fileChange.remove,
    onFileEvent: projectEvents.add,
    removeFileEventListener: projectEvents.remove,
    onFileAssociationOpen: association.add,
    removeFileAssociationOpenListener: association.remove,
    notifyFileAssociationReady: message("file-association-renderer-ready"),

    searchProjectText: rejecting(request("search-project-text")),
    searchProjectRegex: rejecting(request("search-project-regex")),
    searchFileNames: rejecting(request("search-file-names")),
    searchContentOnly: rejecting(request("search-content-only")),
    getTokenCount: guarded(request("get-token-count")),
    getDirectoryTokenCounts: guarded(request("get-directory-token-counts")),
    refreshTokenCounts: request("refresh-token-counts"),
    loadProjectTokenCounts: request("load-project-token-counts"),
    stopTokenCounting: request("stop-token-counting"),
    onTokenCountUpdate: tokenUpdate.add,
    removeTokenCountUpdateListener: tokenUpdate.remove,
    onTokenCountComplete: tokenComplete.add,
    removeTokenCountCompleteListener: tokenComplete.remove,
    onTokenCountError: tokenError.add,
    removeTokenCountErrorListener: tokenError.remove,
    // Returns nothing, so a caller can neither wait for the request nor learn from this call that
    // it failed.
    updateProjectSummary: (folder: string): void => {
      // The empty handler keeps a failed request from surfacing as an unhandled rejection. It only
      // covers rejected promises: an exception thrown before updateSummary returns one, as for a
      // blank folder, still reaches the caller.
      updateSummary(folder).catch(() => {});
    },
    getAllFileSummaries: request("get-all-file-summaries"),
    onProjectSummaryProgress: summary.add,
    removeProjectSummaryProgressListener: summary.remove,
    highlightSyntax: request("highlight-syntax"),

    // A call without parameters sends an empty array as the second argument: query("SELECT 1")
    // sends "SELECT 1" and []. The default replaces only undefined, as any default parameter does.
    query: (sql: string, parameters: unknown[] = []) => request("db:query")(sql, parameters),
    exec: request("db:exec"),
    // Uses the same default as query, whereas exec passes its arguments on as they are.
    insert: (sql: string, parameters: unknown[] = []) => request("db:insert")(sql, parameters),
    getDatabaseStructure: request("get-database-structure"),
    getDatabaseSecrets: request("db:get-secrets"),
    setDatabaseSecrets: request("db:set-secrets"),

    media: {
      save: request("media:save"),
      // The kind of content decides the way of transfer. A Blob, which includes any File, goes to
      // uploadMedia, and a Uint8Array goes through the media:saveBuffer request; both get the same
      // arguments in the same order. The promise may resolve to a PictureProblem instead of a
      // SavedMedia, so callers must tell the two apart before they use the result.
      saveBuffer: (
        project: string,
        chatId: string,
        content: Uint8Array | Blob,
        name: string,
        type: string,
      ): Promise<SavedMedia | PictureProblem> =>
        content instanceof Blob
          ? uploadMedia(project, chatId, content, name, type)
          : saveBytes(project, chatId, content, name, type),
      readBase64: request("media:readBase64"),
      isSame: request("media:isSame"),
      delete: request("media:delete"),
    },
    attachment: {
      // Packs the positional arguments into the one object that the channel takes. Omitted options
      // stay undefined in it, since no default for renderPdfPages or save is set here.
      extract: (
        data: Uint8Array,
        ext: string,
        fileName: string,
        renderPdfPages?: boolean,
        save?: SaveTarget,
      ) => extract({ data, ext, fileName, renderPdfPages, save }),
      // Sends the path in place of the bytes, so the caller needn't load the file first. The other
      // fields match those of extract and must stay in step with them.
      extractFromPath: (
        sourcePath: string,
        ext: string,
        fileName: string,
        renderPdfPages?: boolean,
        save?: SaveTarget,
      ) => extract({ sourcePath, ext, fileName, renderPdfPages, save }),
    },
    fileChangeSnapshots: {
      list: request("fcs:list"),
      stats: request("fcs:stats"),
      deleteForChat: request("fcs:delete-chat"),
      revertFile: request("fcs:revertFile"),
      revertAll: request("fcs:revertAll"),
      reverts: request("fcs:reverts"),
      takeNews: request("fcs:takeNews"),
      noteTold: request("fcs:noteTold"),
      writeDecided: request("fcs:writeDecided"),
      clearCompleted: request("fcs:clearCompleted"),
      setCompleted: request("fcs:setCompleted"),
      writeReviewMerged: request("fcs:writeReviewMerged"),
      writeReviewMergedBatch: request("fcs:writeReviewMergedBatch"),
      restoreSnapshot: request("fcs:restoreSnapshot"),
      undoReverts: request("fcs:undoReverts"),
      startWatch: request("fcs:start-watch"),
      stopWatch: request("fcs:stop-watch"),
      onUpdated: rawSubscription("fcs:updated"),
      onCaptured: rawSubscription("fcs:captured"),
      onDecided: rawSubscription("fcs:decided"),
      onRenamed: rawSubscription("fcs:renamed"),
    },

    gitRepoInfo: request("git:repo-info"),
    gitDiscoverRepos: request("git:discover-repos"),
    gitHead: request("git:head"),
    gitWorkingChanges: request("git:working-changes"),
    gitCommits: request("git:commits"),
    gitCommitFiles: request("git:commit-files"),
    gitFilePatch: request("git:file-patch"),
    gitCommitPatch: request("git:commit-patch"),
    gitStage: request("git:stage"),
    gitUnstage: request("git:unstage"),
    gitStash: request("git:stash"),
    gitDiscard: request("git:discard"),
    gitCommit: request("git:commit"),
    gitPush: request("git:push"),
    gitPull: request("git:pull"),
    gitStop: request("git:stop"),
    gitFetch: request("git:fetch"),
    gitSuggestCommitMessage: request("git:suggest-commit-message"),
    autoCommit: {
      setEnabled: request("auto-commit:set-enabled"),
      getEnabled: request("auto-commit:get-enabled"),
      onCompleted: rawSubscription("auto-commit:completed"),
    },
    autoPush: {
      setEnabled: request("auto-push:set-enabled"),
      getEnabled: request("auto-push:get-enabled"),
      onCompleted: rawSubscription("auto-push:completed"),
    },

    codeMapProject: request("code-map:project"),
    // The channel takes an object even when there is nothing to specify. Since the wrapper has no
    // parameters, a stray argument, such as the click event when this is used as a handler, isn't
    // sent to the host.
    codeMapConstellation: () => request("code-map:constellation")({}),
    codeMapComponentFiles: request("code-map:component-files"),
    codeMapComponentGraph: request("code-map:component-graph"),
    codeMapChangedComponents: () => request("code-map:changed-components")({}),
    codeMapSearch: request("code-map:search"),
    // Puts the array into a named field, so callers pass just the list.
    codeMapSavePositions: (positions: CodeMapPosition[]) => request("code-map:save-positions")({ positions }),
    codeMapRebuild: forProject(request("code-map:rebuild")),
    codeMapStop: forProject(request("code-map:stop")),
    codeMapResume: forProject(request("code-map:resume")),
    codeMapStatus: forProject(request("code-map:status")),
    codeMapExport: () => request("code-map:export")({}),
    codeMapCanCurate: () => request("code-map:can-curate")({}),
    codeMapDescribeNode: request("code-map:describe-node"),
    onCodeMapStatusChanged: rawSubscription("code-map:status-changed"),
    onCodeMapNodeDescription: rawSubscription("code-map:node-description"),
  };
}

/**
 * Both fields are required, so a caller gives a complete target or leaves out save altogether.
 */
interface SaveTarget {
  projectPath: string;
  chatId: string;
}

/** With a blank folder, the search functions return a rejected promise. All others throw at once. */
const rejecting =
  <Args extends [root: string, ...rest: unknown[]], Result>(search: (...args: Args) => Promise<Result>) =>
  async (...args: Args): Promise<Result> => {
    // Because the function is async, an exception thrown here becomes a rejection of the returned
    // promise. Without async it would be thrown at the caller directly. The result of the check is
    // ignored, and search gets the arguments unchanged.
    requireNonBlank(args[0]);
    return search(...args);
  };

/**
 * Turns an optional path into the object that the code map channels take. "/work/app" becomes {
 * projectPath: "/work/app" }, while undefined and an empty string both become {}, so the field is
 * either absent or holds some text. A path made only of spaces counts as given and is passed on.
 */
const forProject =
  <Result>(call: (project: { projectPath?: string }) => Promise<Result>) =>
  (projectPath?: string) =>
    call(projectPath ? { projectPath } : {});
