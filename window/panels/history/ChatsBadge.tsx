import { RailBadge } from "../../kit";
import { useChatsInNeed } from "../../workspace";

/** Tells of chats that wait for the user, also of those whose tabs are out of sight. */
export const ChatsBadge = () => <RailBadge count={useChatsInNeed()} testId="chats-rail-waiting" />;
