/*
 * Picks an answer from the request alone, without any state between calls. A request without tools
 * gets a short text, results of tools are quoted back, and a command word in the user's text
 * becomes a tool call. All else gets a help text. The results are tested before the command words,
 * so a round of tool use ends with plain text.
 */
import type { Part, SeenRequest } from "./script";

/** Answers anything sensibly, so that the program can be tried without a real model. */
export function everydayAnswer(request: SeenRequest): Part[] {
  const last = request.messages.at(-1);
  // The program's own reminders stand before the user's words.
  const said = (last?.text ?? "").replace(/<system-reminder>.*?<\/system-reminder>/gs, "").trim();
  if (!request.tools.length) return [shortAnswer(request, said)];
  if (last?.results.length)
    return [
      `That gave:\n\n\`\`\`\n${last.results.map((result) => result.text.slice(0, 600)).join("\n")}\n\`\`\`\n\nAnything else?`,
    ];

  // Without the m flag, $ is the end of the whole text, so the argument has to stand on the last
  // line: "Hi\nrun ls -la" gives "run" and "ls -la".
  const [, command, rest] = /(?:^|\n)\s*(read|run|find|list)\s+(.+?)\s*$/i.exec(said) ?? [];
  // A tool that the request doesn't offer gives undefined, and the help text follows instead.
  const use = (tool: string, input: Record<string, unknown>): Part[] | undefined =>
    request.tools.includes(tool) ? ["I'll look.", { call: tool, input }] : undefined;
  const asked =
    (command?.toLowerCase() === "read" && use("Read", { file_path: rest })) ||
    (command?.toLowerCase() === "run" && use("Bash", { command: rest, description: `Run ${rest}` })) ||
    (command?.toLowerCase() === "find" && use("Grep", { pattern: rest })) ||
    (command?.toLowerCase() === "list" && use("Glob", { pattern: rest }));
  if (asked) return asked;

  return [
    { reasoning: "The user tries the program with a practice model. I'll say what it can do." },
    [
      "I'm a **practice model**: I answer without any intelligence, so that you can try everything around me.",
      "",
      "| Write | and I |",
      "|---|---|",
      "| `read package.json` | read a file |",
      "| `run ls -la` | run a command |",
      "| `find TODO` | search the project |",
      "| `list **/*.ts` | list files |",
      "",
      "```ts",
      `const youWrote = ${JSON.stringify(said.slice(-80))};`,
      "```",
    ].join("\n"),
  ];
}

/** Titles, names and summaries are asked for without tools. */
function shortAnswer(request: SeenRequest, said: string): string {
  if (!/title|name/i.test(request.system + said)) return "A practice model's short answer.";
  // Without the tags the whole text counts. "Please fix the login page today" becomes "Please fix
  // the login page"; an empty text becomes "Practice".
  const quoted = /<user_instructions>\s*(.*?)\s*<\/user_instructions>/s.exec(said)?.[1] ?? said;
  return quoted.split(/\s+/).slice(0, 5).join(" ") || "Practice";
}
