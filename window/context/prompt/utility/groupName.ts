import type { ProviderMessage } from "../../../../contract";
import { isDefaultChatTitle } from "../../../chat";
import { fillTemplate, withCrLf } from "../fillTemplate";

const TEMPLATE =
  withCrLf(`Generate a short, descriptive name (1–4 words) for a tab group based on the following tab titles. The name should summarize the common theme or topic of the tabs. Avoid quotation marks. Do NOT explain or add any other text—respond with only the group name.

<tab_titles>
{{TAB_TITLES}}
</tab_titles>

/no_think
`);

/** Builds a request for the name of a group of tabs. Returns undefined if no tab has a title of its own. */
export function buildGroupNameMessages(tabTitles: readonly string[]): ProviderMessage[] | undefined {
  const titles = tabTitles.filter((title) => !isDefaultChatTitle(title));
  if (titles.length === 0) return undefined;
  return [
    {
      role: "system",
      content: "You are a helpful assistant that generates concise, descriptive names for tab groups.",
    },
    { role: "user", content: fillTemplate(TEMPLATE, { TAB_TITLES: titles.join("\n") }) },
  ];
}
