import { useState } from "react";
import { useTabActions } from "../../chat";
import { DiffHighlighterProvider, ReviewTabView } from "../../edits";
import { lazyView } from "../../kit";
import { ChatSessionContainer } from "../../transcript";
import { useSaveShortcut } from "../editor/useSaveShortcut";
import type { StayingTabViewProps, TabViewProps } from "./tabKinds";

const FileEditorPanel = lazyView(async () => (await import("../editor/FileEditorPanel")).FileEditorPanel);

/** The editor is loaded with the pane's first file, and stays loaded. */
export function FileTab({ paneId, tab }: StayingTabViewProps) {
  const path = tab?.filePath || null;
  const [hasShownFile, setShownFile] = useState(false);
  if (path && !hasShownFile) setShownFile(true);
  return hasShownFile ? <FileEditorPanel path={path} paneId={paneId} /> : <NothingToSave paneId={paneId} />;
}

function NothingToSave({ paneId }: { paneId: string }) {
  useSaveShortcut(paneId, null);
  return null;
}

export const ChatTab = ({ paneId, tab }: TabViewProps) => (
  <ChatSessionContainer chatId={tab.chatId ?? tab.id} paneId={paneId} />
);

/** This view isn't removed while another tab is shown, so the workers that highlight its code keep running. */
export function ReviewTab({ tab }: StayingTabViewProps) {
  const { handleCloseTab } = useTabActions();
  return (
    <DiffHighlighterProvider>
      {tab?.chatId && <ReviewTabView chatId={tab.chatId} onExit={() => void handleCloseTab(tab.id)} />}
    </DiffHighlighterProvider>
  );
}
