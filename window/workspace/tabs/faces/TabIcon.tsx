/*
 * Picks the icon for a tab by the tab's type. TabIcon handles files, web pages and chats in
 * branches of their own and looks the remaining types up in a table. Only a chat's icon uses the
 * status, which also reaches the stylesheet as a data attribute.
 */
import { type Tab, type TabType, usePromptInputStore } from "../../../chat";
import { useTranslation } from "../../../i18n";
import {
  AppIcon,
  BranchIcon,
  ChatIcon,
  DiffIcon,
  ErrorIcon,
  FileTypeIcon,
  GlobeIcon,
  GraphIcon,
  HelpIcon,
  type Icon,
  ScheduleIcon,
  SparkleIcon,
} from "../../../kit";
import type { tabIconStatus } from "../tabIconStatus";
import styles from "./TabItem.module.css";

const SIZE = 15;

/**
 * The three excluded types have their own branches in TabIcon. A type added to TabType fails to
 * compile here until it gets an icon.
 */
const ICONS: Record<Exclude<TabType, "chat" | "file" | "browser">, Icon> = {
  review: DiffIcon,
  graph: GraphIcon,
  routines: ScheduleIcon,
  sourceControl: BranchIcon,
  apps: AppIcon,
};

interface TabIconProps {
  tab: Tab;
  status: ReturnType<typeof tabIconStatus>;
}

export function TabIcon({ tab, status }: TabIconProps) {
  // 15 * 0.8 makes file icons 12 pixels in size.
  if (tab.type === "file") return <FileTypeIcon name={tab.title} size={SIZE * 0.8} />;
  if (tab.type === "browser") return <Favicon address={tab.favicon} size={SIZE} />;
  if (tab.type === "chat") return <ChatTabIcon chatId={tab.id} status={status} />;
  const TypeIcon = ICONS[tab.type];
  return <TypeIcon size={SIZE} />;
}

function ChatTabIcon({ chatId, status }: { chatId: string; status: TabIconProps["status"] }) {
  const { t } = useTranslation();
  // The selector returns a boolean, so other changes to the chat's input don't render the icon
  // again.
  const isAgentic = usePromptInputStore((inputs) => inputs.getInput(chatId).workflowMode === "agentic");
  const ChatKindIcon = isAgentic ? SparkleIcon : ChatIcon;
  // For "done", "generating" or no status, the chat keeps its usual icon, and only data-status
  // differs.
  if (status !== "attention" && status !== "error")
    return <ChatKindIcon size={SIZE} className={styles.status} data-status={status} />;
  // Not everyone can see the colour, so a chat that needs the user also gets a different icon.
  const Sign = status === "attention" ? HelpIcon : ErrorIcon;
  const label = t(`chat:history.status.${status}`);
  return (
    <span role="img" aria-label={label} title={label} className={styles.status} data-status={status}>
      <Sign size={SIZE} />
    </span>
  );
}

/** A web page's icon, or a globe if it has none. */
export function Favicon({ address, size }: { address?: string; size: number }) {
  return address ? (
    <img className={styles.favicon} src={address} width={size} height={size} alt="" />
  ) : (
    <GlobeIcon size={size} />
  );
}
