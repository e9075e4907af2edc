import { hostText } from "../../../contract";
import { leadsToThisMachine, namesThisMachine } from "../../network/leadsToThisMachine";
import type { Threads } from "../../threads/threads";
import { agentTasks } from "../threadTasks";
import { fetchPage } from "./fetchPage";
import { type Tool, ToolError } from "./tool";

function readWebAddress(text: string): URL {
  const written = /^[a-z][a-z0-9+.-]*:\/\//i.test(text) ? text : `https://${text}`;
  const isPath = /^[./\\~]/.test(text);
  if (isPath || !/^https?:/i.test(written) || !URL.canParse(written))
    throw new ToolError(`"${text}" isn't the address of a web page.`);
  return new URL(written);
}

export const createWebFetch = (threads: Threads): Tool => ({
  name: "WebFetch",
  description: "Loads a web page and gives its text as Markdown. Scripts of the page don't run.",
  parameters: { type: "object", properties: { url: { type: "string" } }, required: ["url"] },
  readsOnly: true,
  async prepare({ url }, { signal, askFirst }) {
    const address = readWebAddress(url);
    const { href, origin } = address;
    // The user is asked before `leadsToThisMachine` looks up the host name, since the name's owner can see the look-up.
    if (!namesThisMachine(address))
      await askFirst({ type: "read_only", toolName: "WebFetch", description: href });
    const isHere = await leadsToThisMachine(address);
    return {
      // The agent needs the user's consent to read from a server on this machine, since many of these servers have no
      // password.
      consent: isHere
        ? {
            type: "browser_script",
            scriptDescription: hostText("readServerPages", { site: origin }),
            scriptPreview: href,
            site: origin,
          }
        : undefined,
      run: async () => {
        const accept = "text/markdown, text/html;q=0.9, */*;q=0.5";
        const page = await fetchPage(address, signal, { accept }, !isHere);
        const isHtml = page.type.includes("html") || /^\s*<(!doctype html|html)/i.test(page.text);
        const text = isHtml ? await threads.run(agentTasks.htmlToMarkdown, page.text) : page.text;
        return { raw: text.trim() || "(The page holds no text.)" };
      },
    };
  },
});
