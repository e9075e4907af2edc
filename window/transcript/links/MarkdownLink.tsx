import type { MouseEvent, ReactNode } from "react";
import { nameOfKey, useTranslation } from "../../i18n";
import { isMac } from "../../keyboard";
import { Tooltip } from "../../kit";
import { useShownChatId } from "../chatContext/chatId";
import { classifyMarkdownLink, type LinkTarget } from "./classifyMarkdownLink";
import { parseInlineFileReference } from "./inlineFileReference";
import { openLinkTarget } from "./openLinkTarget";
import { useProjectFile } from "./projectFileIndex";

interface MarkdownLinkProps {
  href?: string;
  title?: string;
  children?: ReactNode;
}

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:/i;

/** A link of a reply. It never leads away from the window; what it may open depends on its target. */
export function MarkdownLink({ href = "", title, children }: MarkdownLinkProps) {
  const { t } = useTranslation();
  const chatId = useShownChatId();
  // "src/app.ts" could be the address of a web page as well.
  const reference = href && !HAS_SCHEME.test(href) ? parseInlineFileReference(decodeAddress(href)) : null;
  const projectFile = useProjectFile(chatId, reference);
  const target: LinkTarget = projectFile
    ? { kind: "editor-file", filePath: projectFile }
    : classifyMarkdownLink(href);

  const open = (event: MouseEvent) => {
    event.preventDefault();
    openLinkTarget(target, event, { chatId, line: projectFile ? reference?.lineNumber : undefined });
  };

  return (
    <Tooltip
      direction="top"
      delay={500}
      content={t("chat:markdownText.modClickToOpenInBrowser", {
        modKey: isMac() ? "⌘" : nameOfKey("Ctrl"),
      })}
      wrapperStyles={{ display: "inline", lineHeight: "inherit" }}
    >
      <a
        // Only what is surely an address: the browser's own menu and the middle button read it too.
        href={target.kind === "web" ? target.url : "#"}
        title={title}
        onClick={open}
        onAuxClick={(event) => event.preventDefault()}
        draggable={target.kind === "web"}
      >
        {children}
      </a>
    </Tooltip>
  );
}

function decodeAddress(href: string): string {
  try {
    return decodeURIComponent(href);
  } catch {
    return href;
  }
}
