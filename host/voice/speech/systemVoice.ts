import { mkdtemp, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { hostText, type UiLanguage } from "../../../contract";
import { removeTemporary } from "../../storage/removeTemporary";
import { findProgram } from "../../system/findProgram";
import { powershell, readProgram } from "../../system/pipeProgram";

const WINDOWS_VOICE = [
  "Add-Type -AssemblyName System.Speech",
  "$voice = New-Object System.Speech.Synthesis.SpeechSynthesizer",
  "$wav = New-Object IO.MemoryStream",
  "$voice.SetOutputToWaveStream($wav)",
  "$voice.Speak([Console]::In.ReadToEnd())",
  "$wav.WriteTo([Console]::OpenStandardOutput())",
].join("; ");

/** Letters that `espeak-ng` can't read as words. It says "Chinese letter" instead, or names them one by one. */
const UNSPOKEN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Cyrillic}]/u;

/** The most frequent words of each language. They tell in which language a text is written. */
const COMMON_WORDS: { [Language in UiLanguage]?: string } = {
  de: "der die das und ist ich nicht ein eine du wir mit für auf zu den dein deine was",
  en: "the and is i not a you we with for on to of your what it that",
  es: "el la los las y es yo no un una tú con para en de tu qué que",
  fr: "le la les et est je pas un une tu vous avec pour sur de des que dans",
  it: "il la gli e è io non un una tu con per di che del sono cosa",
};

/** Guesses the language of a text. The user may speak another language than `shown`, the one in Vantre's windows. */
function languageOf(text: string, shown: UiLanguage): UiLanguage {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? [];
  const common = (language: UiLanguage) => {
    const known = COMMON_WORDS[language]?.split(" ") ?? [];
    return words.filter((word) => known.includes(word)).length;
  };
  const [best] = (Object.keys(COMMON_WORDS) as UiLanguage[]).sort((a, b) => common(b) - common(a));
  return common(best) > common(shown) + 1 ? best : shown;
}

export const hasSystemVoice = (language: UiLanguage): boolean =>
  process.platform === "darwin" ||
  process.platform === "win32" ||
  (language !== "ja" && Boolean(findProgram(["espeak-ng"])));

/**
 * Lets the system's voice speak a text, and returns the sound as a WAV file. The program gets the text through its
 * standard input. On the command line, a text that begins with "-" would count as an option.
 */
export async function systemVoice(input: string, language: UiLanguage, signal: AbortSignal): Promise<Buffer> {
  if (process.platform === "win32") return readProgram(powershell(WINDOWS_VOICE), { input, signal });
  if (process.platform !== "darwin") {
    if (UNSPOKEN.test(input)) throw new Error(hostText("voiceCantSay"));
    return readProgram(["espeak-ng", "-v", languageOf(input, language), "--stdin", "--stdout"], {
      input,
      signal,
    });
  }
  const folder = await mkdtemp(join(tmpdir(), "vantre-voice-"));
  try {
    const file = join(folder, "voice.wav");
    await readProgram(["say", "-f", "-", "-o", file, "--data-format=LEI16@24000"], { input, signal });
    return await readFile(file);
  } finally {
    await removeTemporary(folder);
  }
}
