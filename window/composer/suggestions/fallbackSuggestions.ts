/*
 * Holds the built-in starting prompts as plain data. `PromptSuggestions` reads an entry by the
 * index of the kind that it couldn't fill, translates `displayKey` for the label and uses `prompt`
 * unchanged for both tooltip and composer. Entries therefore have to be moved, added or removed
 * together with the kinds. The first prompt is about the whole code base, while the other two
 * speak of the selected files and so make sense only with a selection.
 */
import { CheckIcon, CodeIcon, FileIcon, type Icon } from "../../kit";

/**
 * An entry doesn't name its kind; its place in the list is the only link.
 */
interface FallbackSuggestion {
  /**
   * Listed literally so that a mistyped key fails to compile; a new entry needs its key added
   * here.
   */
  displayKey:
    | "chat:empty.suggestions.suggestFeatures"
    | "chat:empty.suggestions.generateDocs"
    | "chat:empty.suggestions.debugFiles";
  /**
   * The component, not a rendered element, so that the tile's creator can set the size.
   */
  icon: Icon;
  /** not translated, since it's for the model */
  prompt: string;
}

/** Shown where the host has no suggestion: one for each of `PROMPT_SUGGESTION_KINDS`, in their order. */
export const FALLBACK_PROMPT_SUGGESTIONS: readonly FallbackSuggestion[] = [
  {
    displayKey: "chat:empty.suggestions.suggestFeatures",
    icon: CodeIcon,
    prompt: `Study this code base and propose 5–7 new features for the application. They should fit what is there and not repeat it.

For each feature, give:
- a short description
- its rank by priority and relevance
- the aspect that it improves, such as user experience, interface, maintainability, scope, performance or security
- its likely difficulty and the time that it will take

End with probing questions about my goals, what the users need and what limits the technology sets, so that we can choose the first feature together.
`,
  },
  {
    displayKey: "chat:empty.suggestions.generateDocs",
    icon: FileIcon,
    prompt: `Write documentation for the selected files.

For each file, explain:
- what it's for and which part it plays
- its main functions, classes and exports
- its key configuration
- how it works together with the rest of the code

Where code is poorly explained, add concise comments in the file's own comment style. Don't rewrite whole files.

Close with an overview that lists each file with a summary of one or two sentences, and says where you added comments. Write for newcomers as well as for experienced developers.
`,
  },
  {
    displayKey: "chat:empty.suggestions.debugFiles",
    icon: CheckIcon,
    prompt: `Review the selected files for bugs. Don't edit any code yet.

- List errors and potential issues, anti-patterns and code smells.
- Suggest a fix for each, with its reason. Include performance issues.
- Check any tests that come with the files, and ask me to run them if that helps.
- Recommend tools such as linters, debuggers and test frameworks.
- Point out where more tests or better error handling would help.

End with probing questions about the intended behaviour, recent changes, edge cases that fail and how urgent this is.
`,
  },
];
