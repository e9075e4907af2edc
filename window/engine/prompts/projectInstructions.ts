const MOST_CHARS = 8000;
const CUT_NOTE = `\n\n[truncated: this project's instructions are longer than ${MOST_CHARS} characters and were cut here]`;
const PREFACE =
  "The user wrote this for this project. It applies to every chat in the project as a standing preference. It wins over your general habits, and yields to what the user asks in the conversation.";

/** What the user wants to hold for every chat of a project; nothing when there is none. */
export async function buildProjectInstructionsSection(projectPath: string | undefined): Promise<string> {
  if (!projectPath) return "";
  try {
    const text = (await window.hostAPI.studioReadInstructions(projectPath)).trim();
    if (!text) return "";
    const kept = text.length > MOST_CHARS ? text.slice(0, MOST_CHARS) + CUT_NOTE : text;
    return ["## Project instructions", "", PREFACE, "", kept].join("\n");
  } catch {
    return "";
  }
}
