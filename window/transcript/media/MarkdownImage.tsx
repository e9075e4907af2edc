import {
  type ComponentProps,
  type MouseEvent,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useState,
} from "react";
import { type FileChange, PermissionMode } from "../../../contract";
import { contentAddress } from "../../bridge";
import { useChatStore } from "../../chat";
import { fileUrlOf, normalizePath, pathOfFileUrl } from "../../core";
import { fileSystemService } from "../../files";
import { useTranslation } from "../../i18n";
import { Button, ImageIcon } from "../../kit";
import { useShownChatId } from "../chatContext/chatId";
import { useSessionPermissionModeSelector } from "../chatContext/chatSelectors";
import { readFileAddress } from "../links/classifyMarkdownLink";
import { pathsFrom, ShownFileContext, type TextPlace, useTextPlace } from "../links/textPlace";
import { getMediaPreviewUrl, isSafeMediaRef } from "./mediaPreviewUrl";

/** In a reply, a bare file name means a file in the chat's media folder, or else one of the project. */
export function MarkdownImage({ src = "", alt = "", title, width, height }: ComponentProps<"img">) {
  const chatId = useShownChatId();
  const projectPath = useChatStore((state) => state._projectBySession.get(chatId ?? ""));
  const isOfFile = useContext(ShownFileContext) !== null;
  const place = useTextPlace();
  const isOwnMedia = !isOfFile && isSafeMediaRef(src) && projectPath && chatId;
  const [missing, setMissing] = useState<readonly string[]>([]);
  const own = isOwnMedia && getMediaPreviewUrl({ mediaRef: src }, projectPath, chatId);
  const others = useMemo(() => pictureUrls(String(src), place), [src, place]);
  const addressOf = useAddresses(others);
  const urls = [...(own ? [own] : []), ...others];
  const url = urls.find((each) => !missing.includes(addressOf(each))) ?? (urls.at(-1) as string);
  const picture = (
    <img
      src={addressOf(url)}
      alt={alt}
      title={title}
      width={width}
      height={height}
      loading="lazy"
      onError={() => setMissing([...missing, addressOf(url)])}
    />
  );
  const host = outsideHost(url);
  return host ? (
    <OutsidePicture key={url} url={url} host={host}>
      {picture}
    </OutsidePicture>
  ) : (
    picture
  );
}

/**
 * When the file of each picture has changed, by its path. Changes count also while no picture of the file is shown, since
 * the browser still has the old one.
 */
const changes = new Map<string, number>();

const noteChange = (_event: unknown, { path }: FileChange) => {
  if (changes.has(path)) changes.set(path, Date.now());
};

const pathOf = (url: string) => normalizePath(pathOfFileUrl(url));

/** A picture's address changes with its file, since the browser doesn't load the same address again. */
function useAddresses(urls: string[]): (url: string) => string {
  const [, redraw] = useState({});
  useEffect(() => {
    const paths = urls.map(pathOf).filter(Boolean);
    if (paths.length > 0) window.hostAPI?.onFileChange(noteChange);
    const ends = paths.map((path) => {
      changes.set(path, changes.get(path) ?? 0);
      return fileSystemService.followFile(path, () => redraw({}));
    });
    return () => {
      for (const end of ends) end();
    };
  }, [urls]);
  return (url) => {
    const changedAt = changes.get(pathOf(url));
    return contentAddress(url) + (changedAt ? `?changed=${changedAt}` : "");
  };
}

/** The window loads nothing over http, since the address could be a device at home. Most sites have https too. */
const overHttps = (url: string) => url.replace(/^(?:http:)?(?=\/\/(?![^/]*\blocalhost\b))/i, "https:");

/** The possible addresses of a picture, the likeliest first. A path leads to a file. */
function pictureUrls(src: string, place: TextPlace): string[] {
  if (!place.folder || /^(?:[a-z][a-z\d+.-]+:|\/\/)/i.test(src)) return [overHttps(src)];
  const path = readFileAddress(src)?.path;
  return path ? pathsFrom(place, path).map(fileUrlOf) : [src];
}

function outsideHost(url: string): string | undefined {
  if (!URL.canParse(url, location.href)) return undefined;
  const { protocol, host } = new URL(url, location.href);
  return /^https?:$/.test(protocol) && host !== location.host ? host : undefined;
}

/**
 * A picture from another site. A model could put private data into its address, so in the mode that asks
 * before each web request it's loaded only after a click.
 */
function OutsidePicture({ url, host, children }: { url: string; host: string; children: ReactNode }) {
  const { t } = useTranslation();
  const [isWanted, setWanted] = useState(false);
  const mode = useSessionPermissionModeSelector(PermissionMode.ConfirmAll);
  if (isWanted || mode !== PermissionMode.ConfirmAll) return children;
  const load = (event: MouseEvent) => {
    // The picture may stand in a link, which must not open.
    event.preventDefault();
    event.stopPropagation();
    setWanted(true);
  };
  return (
    <Button title={url} onClick={load}>
      <ImageIcon />
      {t("chat:picture.loadFrom", { host })}
    </Button>
  );
}
