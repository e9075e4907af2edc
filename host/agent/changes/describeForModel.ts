/*
 * Turns pairs of a kind and a path into the text that the model reads after a command. The kinds
 * are the keys of `NOTES`, and the paths with the same kind share one bracketed paragraph. The
 * paragraphs follow the order of `NOTES`, whatever the order of the pairs.
 */
import { relative, sep } from "node:path";
import { isInside } from "../../disk/followLinks";

/** What the model is told of the files that it has changed. The files stand in place of "FILES". */
const NOTES = {
  thrownAway:
    "This command has also thrown away what the user had written in FILES and not committed. Write that anew if you know it. Otherwise tell the user that the review can bring it back until their next commit.",
  ofUser:
    'The user had written or corrected what this command has changed. The version from before is kept as FILES. If the new one lacks anything of theirs, take it over from there. Scripts that read subfolders must skip "Earlier versions".',
  ofOtherChat:
    "Another chat had made what this command has changed. The version from before is kept as FILES. If that is a different document, put it back and give yours a name of its own.",
  replaced:
    "This command has moved files with the same name over one another. Those that were replaced are kept as FILES. Unless they were to go, move them too, each under a name of its own.",
  tooMuch:
    "This command has changed more than the review can take, so the user doesn't see everything there and can't take it all back. Tell them what has changed.",
  stillOpen:
    "The user still has FILES open in another program. Saving there undoes what you have just done with it. Tell them, and ask them to close it. Then check whether you must do it again.",
  perhapsUsers:
    "Changed while this command ran: FILES. Unless the command writes that, the user has saved it: read it again before you rebuild it.",
  beforePerhapsUsers: "If the command does write that, the user's version from before is in FILES.",
  savedMeanwhile:
    "Saved while this command ran, and then written over by it: FILES. Unless the command had saved that itself, it's the user's work: take it over from there.",
};

/**
 * "tooMuch" needs a path too, though its text has no place for one: without any, its paragraph
 * would be left out.
 */
export type Note = [about: keyof typeof NOTES, path: string];

/** Returns the notes as a text, with one paragraph for all files of which the same is to be said. */
export function describeForModel(notes: readonly Note[], folder: string): string {
  const nameOf = (path: string) => (isInside(path, folder) ? relative(folder, path) : path);
  // Separators are changed before quoting, since JSON would double each backslash: on Windows,
  // `pages\a.html` in the folder becomes "pages/a.html".
  const quote = (path: string) => JSON.stringify(nameOf(path).replaceAll(sep, "/"));
  const paragraphs = Object.entries(NOTES).flatMap(([kind, text]) => {
    // Paths stay in the order of `notes`, and one that was noted twice for a kind is named twice.
    const names = notes.flatMap(([about, path]) => (about === kind ? quote(path) : []));
    // The replacement is a function because `replace` would expand patterns such as `$&` in a
    // plain string, and file names can contain them.
    return names.length > 0 ? `[${text.replace("FILES", () => names.join(", "))}]` : [];
  });
  return paragraphs.join("\n");
}
