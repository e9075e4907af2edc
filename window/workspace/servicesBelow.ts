import type { ChatNeeds } from "../chat";
import { clearTabStatus } from "./tabs/tabStatusStore";

/** For `connectChat`. */
export const workspaceForChat = { clearTabStatus } satisfies Partial<ChatNeeds>;
