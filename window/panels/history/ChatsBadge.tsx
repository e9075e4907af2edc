import { RailBadge } from "../../kit";
import { useChatsInNeed } from "../../workspace";

/** The number of chats that wait for the user, including those whose tabs are hidden. */
export const ChatsBadge = () => <RailBadge count={useChatsInNeed()} testId="chats-rail-waiting" />;
