import { useTabActions } from "../../chat";
import { DiffHighlighterProvider, ReviewTabView } from "../../edits";
import { ChatSessionContainer } from "../../transcript";
import { FileEditorPanel } from "../editor/FileEditorPanel";
import type { StayingTabViewProps, TabViewProps } from "./tabKinds";

export const FileTab = ({ paneId, tab }: StayingTabViewProps) => (
  <FileEditorPanel path={tab?.filePath || null} paneId={paneId} />
);

export const ChatTab = ({ paneId, tab }: TabViewProps) => (
  <ChatSessionContainer chatId={tab.chatId ?? tab.id} paneId={paneId} />
);

/** The threads that colour its code live on while another tab is shown. */
export function ReviewTab({ tab }: StayingTabViewProps) {
  const { handleCloseTab } = useTabActions();
  return (
    <DiffHighlighterProvider>
      {tab?.chatId && <ReviewTabView chatId={tab.chatId} onExit={() => void handleCloseTab(tab.id)} />}
    </DiffHighlighterProvider>
  );
}
