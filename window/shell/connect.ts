/*
 * Wires the rooms together at run time, so that a lower room can call a higher one without
 * importing it. Each connect call hands one room the functions it needs, often spread together
 * from bundles that other rooms export for it. The studio bundle goes to four rooms: core, chat,
 * composer and routines.
 */
import { connectChat, LIVE_STREAM_STATUSES, storesForStorage, streamRegistry } from "../chat";
import { hydrateMode, useCompanionCaptionStore, VantreChatCornerLogo } from "../companion";
import { composerForContext, composerForTranscript, connectComposer } from "../composer";
import { connectContext, contextForChat, FILE_SELECTION_TEMPLATE, MAIN_PROMPT_TEMPLATE } from "../context";
import { connectCore } from "../core";
import { editsForChat, editsForContext } from "../edits";
import { connectEngine, engineForChat } from "../engine";
import { connectModels, prepareLocalEngine } from "../models";
import { useNotificationQueueStore } from "../notices";
import { connectRoutines } from "../routines";
import { studioForRoomsBelow } from "../studio";
import { isDagChildChat, taskGraphForTranscript, useHasTaskGraph } from "../taskgraph";
import {
  connectTranscript,
  transcriptForChat,
  transcriptForContext,
  transcriptForEngine,
} from "../transcript";
import { workspaceForChat, workspaceForComposer, workspaceForTranscript } from "../workspace";
import { useDocsViewerStore } from "./docs/docsViewerStore";

/**
 * Gives each room (a folder of `window/`) the functions that it needs from rooms above it, which it may not
 * import.
 */
export function connectRooms(): void {
  // hydrateCornerRetired is taken from its store once, here, while the arrow functions below look
  // up their registry or store at each call.
  connectCore({
    ...studioForRoomsBelow,
    setCompanionResponseMode: hydrateMode,
    retireCompanionCorner: useCompanionCaptionStore.getState().hydrateCornerRetired,
    liveModelRequests: () => streamRegistry.list({ status: LIVE_STREAM_STATUSES }),
    // The two sides order their arguments differently: core passes the level first, the store
    // takes the text first.
    showTransientToast: (level, text) => useNotificationQueueStore.getState().showTransientToast(text, level),
  });
  // The order of the spreads matters if two bundles share a key, because the later one wins.
  connectChat({
    ...storesForStorage,
    ...studioForRoomsBelow,
    ...contextForChat,
    ...editsForChat,
    ...engineForChat,
    ...transcriptForChat,
    isDagChildChat,
    ...workspaceForChat,
  });
  connectModels({
    // Evaluated when it's called, so connecting doesn't read the two templates yet.
    promptTemplates: () => ({ main: MAIN_PROMPT_TEMPLATE, file_selection_prompt: FILE_SELECTION_TEMPLATE }),
  });
  connectContext({
    ...composerForContext,
    ...editsForContext,
    ...transcriptForContext,
    prepareLocalEngine,
  });
  connectEngine(transcriptForEngine);
  connectComposer({
    ...workspaceForComposer,
    ...studioForRoomsBelow,
    useHasTaskGraph,
    openDocs: () => useDocsViewerStore.getState().open(),
  });
  connectRoutines(studioForRoomsBelow);
  connectTranscript({
    ...composerForTranscript,
    ...taskGraphForTranscript,
    ...workspaceForTranscript,
    VantreChatCornerLogo,
  });
}
