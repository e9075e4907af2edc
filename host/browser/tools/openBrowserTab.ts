import { readFile, realpath, stat } from "node:fs/promises";
import { pathToFileURL } from "node:url";
import {
  classifyAddressInput,
  type HostText,
  hostText,
  type PermissionInfo,
  planSeedOf,
} from "../../../contract";
import { isInside } from "../../agent/paths/chatPaths";
import { mayStart } from "../../agent/tools/allowedCode";
import { showPlan } from "../../agent/tools/showPlan";
import { type Tool, type ToolContext, ToolError, type ToolResult } from "../../agent/tools/tool";
import { endsInTime } from "../../async/endsInTime";
import { endsWithin } from "../../async/linkedAbort";
import { contentType } from "../../disk/contentType";
import { leadsToThisMachine, namesThisMachine } from "../../network/leadsToThisMachine";
import { serverStarts } from "../../network/serverStarts";
import { LoadError, localFileOf } from "../addresses";
import type { BrowserTabs } from "../openBrowserTabs";
import { ERROR } from "../pages/consoleLog";
import { ABORTED } from "../pages/netErrors";
import { actsFreely } from "./agentPages";
import { consoleText } from "./noteChanges";
import { describePage, describeSize, TIME_LIMIT_MS } from "./workOnPage";

/** The folder in which agents make pages. It's left out of the names that the user sees. */
const MADE_HERE = /^\.vantre[\\/]artifacts[\\/]/;
const SERVER_STARTS_MS = 10_000;
/** The longest page, in bytes, whose source is shown in the question to the user. */
const LONGEST_SHOWN = 200_000;

export const openBrowserTab = (tabs: BrowserTabs): Tool => ({
  name: "OpenBrowserTab",
  description:
    "Opens a web page, such as the app you work on, or a file of the project in a tab beside the chat, and waits until it has loaded. The user sees it and can work it too, and their sign-ins hold. A file's page can't store what is filled in (localStorage throws), but can offer it as a download.",
  parameters: {
    type: "object",
    properties: {
      url: { type: "string", description: "An address, or a file's path" },
      title: { type: "string" },
    },
    required: ["url"],
  },
  inReadOnlyChats: true,
  async prepare({ url: written, title }, context) {
    const plan = showPlan(written, context, tabs.windows);
    if (plan) return plan;
    const file = await findFile(written, context);
    if (file?.match(/\.md$/i)) return { run: () => showText(file, tabs, context) };
    const url = file
      ? `vantre-file://local${pathToFileURL(file).pathname}${localFileOf(written)?.rest ?? ""}`
      : readAddress(written);
    const source = file && (await sourceOfPage(file));
    const consent = file
      ? askForFile(context.paths.label(file).replace(MADE_HERE, ""), url, source)
      : await askForAddress(url, tabs, context);
    const site = consent?.type === "browser_script" && consent.acts ? consent.site : undefined;
    const open = site && (await tabs.agentPages.current(context).catch(() => undefined));
    // If the chat may already act on this site in the open page, the user needn't allow it again.
    const isOpen = site && open && tabs.agentPages.mayWork(context, open, site);
    const isCovered = isOpen || (file && (await mayStart(context.paths, file)));
    return {
      consent: consent && isCovered ? { ...consent, isCovered } : consent,
      run: async () => {
        if (file && (await sourceOfPage(file)) !== source)
          throw new ToolError(`${written} has changed since the user was asked, so it wasn't opened.`);
        if (site && !file) await serverStarts(new URL(url), SERVER_STARTS_MS, context.signal);
        return showPage(url, title, tabs, context, site);
      },
    };
  },
});

/**
 * Returns what the user is asked before a file is opened, if the chat's permission mode requires it. Opening a file
 * without scripts counts as reading. If the file has scripts, these could use the user's sign-ins, so opening it counts
 * as running a script.
 */
const askForFile = (name: string, url: string, source: string | undefined): PermissionInfo =>
  source === undefined
    ? justLook(url)
    : {
        type: "browser_script",
        scriptDescription: hostText("openPage", { name }),
        scriptPreview: source,
        isCode: true,
        site: url.replace(/[?#].*$/, ""),
        acts: true,
      };

/**
 * Returns what the user is asked before a web page is opened. They are asked about servers on this machine, and about
 * sites where they may be signed in. For any other page, returns undefined.
 */
async function askForAddress(
  url: string,
  { browser, isAvailable }: BrowserTabs,
  { askFirst }: ToolContext,
): Promise<PermissionInfo | undefined> {
  // The next steps look up the site's name in the DNS, which others can see. If the user wants to confirm everything
  // that the agent does in this chat, they are asked before that.
  if (!namesThisMachine(new URL(url))) await askFirst(justLook(url));
  const { origin } = new URL(url);
  const ask = (what: HostText, acts?: true): PermissionInfo => ({
    type: "browser_script",
    scriptDescription: hostText(what, { site: origin }),
    scriptPreview: url,
    site: origin,
    ...(acts && { acts }),
  });
  if (await leadsToThisMachine(new URL(url))) return ask("openServerPages", true);
  return isAvailable() && (await browser.knowsUser(url)) ? ask("openSignedInPages") : undefined;
}

const justLook = (url: string): PermissionInfo => ({
  type: "read_only",
  toolName: "OpenBrowserTab",
  description: url,
});

/** Returns the text of a file that can run scripts, otherwise undefined. For a symbolic link, its target counts. */
async function sourceOfPage(path: string): Promise<string | undefined> {
  const file = await realpath(path);
  if (!/^(text\/html|image\/svg)/.test(contentType(file))) return undefined;
  const { size, mtime } = await stat(file);
  if (size > LONGEST_SHOWN) return `Too long to be shown: ${size} bytes, written ${mtime.toISOString()}`;
  return readFile(file, "utf8");
}

/** Finds the project's file that `written` names. Returns undefined if `written` may be a web address instead. */
async function findFile(written: string, { paths, project }: ToolContext): Promise<string | undefined> {
  const named = localFileOf(written)?.path;
  if (!named && written.includes("://")) return undefined;
  const path = paths.resolve(named ?? written);
  const isOwn = isInside(path, project.folder) && (await paths.placeOutside(path)) === null;
  if (isOwn && (await stat(path).catch(() => null))?.isFile()) return path;
  const isPath =
    named ||
    /^(?:[.~\\]|\/(?!\/)|[a-z]:[/\\])|^[^./:]+\.(?:html?|md|svg)$|^(?!localhost\/)[^./:]+\//i.test(written);
  if (isPath) throw new ToolError(`${written} is no file of this project.`);
  return undefined;
}

function readAddress(written: string): string {
  const input = classifyAddressInput(written);
  if (input.kind === "url" && /^https?:/i.test(input.url) && URL.canParse(input.url)) return input.url;
  throw new ToolError(`"${written}" is neither the address of a web page nor a file of this project.`);
}

/** Opens a Markdown file in the editor, which can render it. A browser would show only its source. */
function showText(filePath: string, { windows }: BrowserTabs, context: ToolContext): ToolResult {
  const { page, chatId, paths } = context;
  if (!page) throw new ToolError("No window shows this chat, so it can't open a tab.");
  windows.send(page, "file:open-in-editor", {
    filePath,
    sourceChatId: chatId,
  });
  return { raw: `The user now sees ${paths.label(filePath)}.` };
}

async function showPage(
  url: string,
  title: string | undefined,
  tabs: BrowserTabs,
  context: ToolContext,
  workableSite: string | undefined,
): Promise<ToolResult> {
  if (!tabs.isAvailable())
    throw new ToolError(
      "No Chromium, Chrome, Edge or Brave is installed, so tabs can't show pages. Give the user the link.",
    );
  const opening = endsWithin(
    0,
    context.signal,
    tabs.agentPages.open(context, { url, title, planSeed: planSeedOf(url) }),
  );
  if (!(await endsInTime(opening, TIME_LIMIT_MS)))
    throw new ToolError(
      `${url} didn't load within ${TIME_LIMIT_MS / 1000} s. It may be waiting for the user to sign in.`,
    );
  try {
    const page = await opening;
    if (workableSite) tabs.agentPages.letWork(context, page, workableSite);
    if (page.asksToStay())
      throw new ToolError(
        `${url} loads only when the open page is allowed to be left.\n${describePage(page)}`,
      );
    const kept =
      page.isWrittenIn &&
      "The user has typed into this page, so it wasn't loaded again and may be older than its files. A reload would lose their text.";
    const errors = page.console.sinceNavigation().filter(({ level }) => level === ERROR);
    return {
      raw: tabs.content.withoutKeys(
        [describePage(page), kept, await describeSize(page), ...errors.slice(0, 10).map(consoleText)]
          .filter(Boolean)
          .join("\n"),
      ),
    };
  } catch (error) {
    if (!(error instanceof LoadError)) throw error;
    if (error.message === ABORTED)
      throw new ToolError(
        `${url} gave no page: it's a download, or the load was broken off.${actsFreely(context) ? "" : " In this chat's mode no download is saved unasked."}`,
      );
    throw new ToolError(`${url} failed to load: ${error.message}`);
  }
}
