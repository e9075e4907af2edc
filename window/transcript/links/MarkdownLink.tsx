import type { MouseEvent, ReactNode } from "react";
import { nameOfKey, useTranslation } from "../../i18n";
import { isMac } from "../../keyboard";
import { Tooltip } from "../../kit";
import { useChatId } from "../chatContext/chatId";
import { classifyMarkdownLink, linkTargetUrl, localTarget, readFileAddress } from "./classifyMarkdownLink";
import { openLinkTarget } from "./openLinkTarget";
import { useProjectFile } from "./projectFileIndex";
import { scrollToPart } from "./scrollToPart";
import { useTextPlace } from "./textPlace";

interface MarkdownLinkProps {
  href?: string;
  title?: string;
  children?: ReactNode;
}

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i;

/** A link in a text. It never replaces the page of this window; what it may open depends on its target. */
export function MarkdownLink({ href = "", title, children }: MarkdownLinkProps) {
  const { t } = useTranslation();
  const chatId = useChatId();
  const place = useTextPlace();
  // Project files are checked first, since "src/app.ts" could also be a web address.
  const reference = /^#|^$/.test(href) || HAS_SCHEME.test(href) ? null : readFileAddress(href);
  const projectFiles = useProjectFile(reference?.path, true);
  const target =
    reference && projectFiles.length > 0
      ? localTarget(projectFiles, reference)
      : classifyMarkdownLink(href, place);
  if (target.kind === "blocked")
    return (
      // biome-ignore lint/a11y/useValidAnchor: it stands for a link, and is marked as disabled
      <a role="link" aria-disabled="true" className="dead-link" title={href}>
        {children}
      </a>
    );

  const open = (event: MouseEvent<HTMLElement>) => {
    event.preventDefault();
    if (target.kind === "page-part") scrollToPart(event.currentTarget, target.name);
    else openLinkTarget(target, event, chatId);
  };
  const file = target.kind === "editor-file" ? target : undefined;
  const link = (
    <a
      // Only a web page gets its real address here: the browser's own menu and the middle button use it.
      href={target.kind === "web" ? target.url : "#"}
      // Only a click finds out which of several paths exists.
      title={title ?? (file?.otherPaths ? reference?.path : file?.filePath)}
      onClick={open}
      onAuxClick={(event) => event.preventDefault()}
      // A web link can be dragged anyway. With `true`, browsers would leave its text out of what is copied.
      draggable={target.kind === "web" ? undefined : false}
    >
      {children}
    </a>
  );
  if (!linkTargetUrl(target)) return link;
  return (
    <Tooltip
      direction="top"
      delay={500}
      content={t("chat:markdownText.modClickToOpenInBrowser", {
        modKey: isMac() ? "⌘" : nameOfKey("Ctrl"),
      })}
      wrapperStyles={{ display: "inline", lineHeight: "inherit" }}
    >
      {link}
    </Tooltip>
  );
}
