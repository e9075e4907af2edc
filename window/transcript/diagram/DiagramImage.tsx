import type { ComponentProps, MouseEvent } from "react";
import { useChatId } from "../chatContext/chatId";
import { classifyMarkdownLink } from "../links/classifyMarkdownLink";
import { openLinkTarget } from "../links/openLinkTarget";
import { useTextPlace } from "../links/textPlace";
import styles from "./DiagramBlock.module.css";

interface DiagramImageProps extends Omit<ComponentProps<"div">, "onClick"> {
  svg: string;
  onOpen?(): void;
}

/** A drawing whose links open like those in the text around it. */
export function DiagramImage({ svg, onOpen, ...props }: DiagramImageProps) {
  const chatId = useChatId();
  const place = useTextPlace();
  const click = (event: MouseEvent<HTMLElement>) => {
    const link = (event.target as Element).closest("a");
    if (!link) return onOpen?.();
    event.preventDefault();
    openLinkTarget(classifyMarkdownLink(link.getAttribute("href") ?? "", place), event, chatId);
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: links handle their own keys, and so does the parent that passes `onOpen`
    // biome-ignore lint/a11y/noStaticElementInteractions: only the links inside are clicked
    <div
      {...props}
      className={`${styles.image} ${props.className ?? ""}`}
      onClick={click}
      onAuxClick={(event) => event.preventDefault()}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: drawings are cleaned before they are stored
      dangerouslySetInnerHTML={{ __html: svg }}
    />
  );
}
