import { hostText } from "../../../contract";
import type { Chats } from "../../chats/chats";
import type { Windows } from "../../windows/windows";
import { lowerMode } from "../permissions/chatModes";
import type { Errands } from "../tasks/errands";
import { type Tool, ToolError } from "./tool";

export const createStartNewChat = (windows: Windows, chats: Chats, errands: Errands): Tool => ({
  name: "StartNewChat",
  description:
    "Opens a new chat beside this one and sends it a first message. It knows nothing of this chat but that message.",
  parameters: {
    type: "object",
    properties: {
      title: { type: "string", description: "A short title" },
      prompt: { type: "string", description: "The first message, with all that's needed" },
      auto_send: { type: "boolean", description: "false: leave it to the user to send the message" },
      close_current_tab: { type: "boolean", description: "Close this chat's tab" },
    },
    required: ["title", "prompt"],
  },
  inReadOnlyChats: true,
  prepare({ title, prompt, auto_send, close_current_tab }, { page, chatId, project, mode }) {
    if (!page) throw new ToolError("No window shows this chat, so it can't open another.");
    errands.count(chatId, "chats");
    return {
      // If a model wrote the message that this chat works on, the message may contain instructions from a web page. The
      // user is asked then, so that such instructions can't spread from chat to chat.
      consent: errands.isFromModel(chatId)
        ? { type: "routine", description: hostText("startChat", { title, prompt }) }
        : { type: "read_only", toolName: "StartNewChat", description: `${title}\n${prompt}` },
      run: async () => {
        const permissionMode = lowerMode(mode(), chats.newChatMode());
        // The host stores the chat and its message first, so that neither is lost if Vantre's window closes now.
        const started = await chats.start(project, { title, permissionMode }, prompt, page);
        if (auto_send !== false) errands.join(chatId, started.chatId);
        windows.send(page, "chat:start-new", {
          ...started,
          title,
          prompt,
          permissionMode,
          sourceChatId: chatId,
          sourceProjectDir: project.folder,
          autoSend: auto_send,
          closeCurrentTab: close_current_tab,
        });
        return { raw: `The chat "${title}" is open.` };
      },
    };
  },
});
