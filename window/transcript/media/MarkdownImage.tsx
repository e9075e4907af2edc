import type { ComponentProps } from "react";
import { contentAddress } from "../../bridge";
import { useChatStore } from "../../chat";
import { useShownChatId } from "../chatContext/chatId";
import { getMediaPreviewUrl, isSafeMediaRef } from "./mediaPreviewUrl";

/** An image of a reply; a bare name means a file among the chat's media. */
export function MarkdownImage({ src = "", alt = "", title }: ComponentProps<"img">) {
  const chatId = useShownChatId();
  const projectPath = useChatStore((state) => state._projectBySession.get(chatId ?? ""));
  const isOwnMedia = isSafeMediaRef(src) && projectPath && chatId;
  const url = (isOwnMedia && getMediaPreviewUrl({ mediaRef: src }, projectPath, chatId)) || String(src);
  return <img src={contentAddress(url)} alt={alt} title={title} loading="lazy" />;
}
