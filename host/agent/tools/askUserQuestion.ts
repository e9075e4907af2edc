/*
 * Does no work of its own: `prepare` checks the questions and passes them on inside the consent
 * request, which is where the answers come from. `run` is left with the case that there are no
 * answers.
 */
import { type Tool, ToolError } from "./tool";

/**
 * Lets the model ask the user questions. They are shown like a request for consent, and the user's answers become the
 * call's result.
 */
export const askUserQuestion: Tool = {
  name: "AskUserQuestion",
  description:
    "Asks the user. Put all your questions into one call, with short options where there are some, and your recommendation as the first option. The user can always answer in words of their own.",
  notes: `## Questions to the user

- Ask only through \`AskUserQuestion\`, never as plain text at the end of an answer.
- Put all your questions into one call. A second round costs the user a second interruption.
- Choices belong into the options. Don't repeat them in the question's text.
- Don't ask for permission to do what you were asked to do, and don't ask what you can find out yourself.`,
  parameters: {
    type: "object",
    properties: {
      questions: {
        type: "array",
        items: {
          type: "object",
          properties: {
            question: { type: "string" },
            header: { type: "string", description: "One or two words for the tab" },
            options: {
              type: "array",
              items: {
                type: "object",
                properties: { label: { type: "string" }, description: { type: "string" } },
                required: ["label"],
              },
            },
            multiSelect: { type: "boolean" },
          },
          required: ["question"],
        },
      },
    },
    required: ["questions"],
  },
  inReadOnlyChats: true,
  // The schema check in checkArguments looks no deeper than the list itself, so the items are
  // checked here. `[{"question": "Which port?"}]` passes, while `["Which port?"]` fails, since a
  // string has no `question`. The `?.` gives a null item the same message instead of a TypeError.
  prepare({ questions }) {
    if (
      !questions.length ||
      questions.some((item: { question?: unknown }) => typeof item?.question !== "string")
    )
      throw new ToolError('Give at least one question, each as {"question": "…"}.');
    // `questions[0]` exists because an empty list was refused above.
    return {
      consent: { type: "question", questions, prompt: questions[0].question },
      // Throws so that the model can't mistake an unasked question for an empty answer.
      run: () => {
        throw new ToolError("Nobody could be asked.");
      },
    };
  },
};
