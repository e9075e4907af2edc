/**
 * Builds the prompt that asks a model to turn a user's description into a routine as JSON. The
 * example object is serialized into it, so the sample answer is valid JSON. Its Friday afternoon
 * shows the expected mapping: weekly, 16:00, weekday 5 with Sunday as 0.
 */
const EXAMPLE = {
  name: "Weekly expense summary",
  description: "Totals the week's new invoices by category and flags unclear ones.",
  instructions: [
    "Summarize the invoices that came in since the last run.",
    "1. Find the invoices added in the past seven days.",
    "2. Note the supplier, date and amount of each.",
    "3. Group them by category and total each group.",
    "4. Flag any that are unclear or look like duplicates.",
    "Answer with a short table and the grand total; if nothing new came in, say so in one line.",
  ].join("\n"),
  trigger: { kind: "weekly", time: "16:00", weekday: 5 },
};

/**
 * The keys and trigger shapes named here have to match what readDraft and normalizeDraftTrigger
 * understand; an unknown kind would end up as a daily trigger. The limits of 60 and 100 characters
 * are stricter than the cuts at 80 and 200 in readDraft, so a slightly long answer still survives
 * whole. The user's text goes in unchanged as the last input, and the prompt ends where the model
 * should continue.
 */
export const draftPrompt = (
  text: string,
): string => `You set up a "routine" for someone at work: a task that an AI assistant runs automatically on a schedule.

Turn their description into a routine. Return only a JSON object, with no prose and no code fences, with exactly these keys. Write their texts in the language of the description:
- "name": a short title, 60 characters or fewer.
- "description": one short sentence, 100 characters or fewer, on what the routine does. It is shown on the routine's card: keep it plain and specific, and don't repeat the name.
- "instructions": the full brief that the assistant follows on each run. Write one opening sentence that states the task, a numbered list of 3 to 6 concrete steps, and one closing sentence on the output format and on what to say when there is nothing to do. Use plain language, specific and actionable. When the description is detailed, keep every specific and only give it structure; never shorten it or drop detail.
- "trigger": exactly one of the shapes below, the cadence that best matches the description. When in doubt, daily at "09:00".

{"kind": "minutes", "interval": 15} (every N minutes, from 1 to 59)
{"kind": "hourly", "minute": 0}
{"kind": "daily", "time": "09:00"}
{"kind": "weekdays", "time": "09:00"}
{"kind": "weekly", "time": "09:00", "weekday": 1} (weekday runs from 0 for Sunday to 6 for Saturday)
{"kind": "custom", "cron": "*/30 * * * *"}

Example
Input: "Summarize the new invoices every Friday afternoon"
Output: ${JSON.stringify(EXAMPLE)}

Input: "${text}"
Output:`;
