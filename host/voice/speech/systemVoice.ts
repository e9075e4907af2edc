import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { UiLanguage } from "../../../contract";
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

/** `espeak-ng` spells these out as "Chinese letter". */
const UNSPOKEN = /\p{Script=Han}/u;

export const hasSystemVoice = (language: UiLanguage): boolean =>
  process.platform === "darwin" ||
  process.platform === "win32" ||
  (language !== "ja" && Boolean(findProgram(["espeak-ng"])));

/** A WAV file. The text goes through standard input, where it can't be taken for an option. */
export async function systemVoice(input: string, language: UiLanguage, signal: AbortSignal): Promise<Buffer> {
  if (process.platform === "win32") return readProgram(powershell(WINDOWS_VOICE), { input, signal });
  if (process.platform !== "darwin") {
    if (UNSPOKEN.test(input)) throw new Error("The system's voice can't say this text.");
    return readProgram(["espeak-ng", "-v", language, "--stdin", "--stdout"], { input, signal });
  }
  const folder = await mkdtemp(join(tmpdir(), "vantre-voice-"));
  try {
    const file = join(folder, "voice.wav");
    await readProgram(["say", "-f", "-", "-o", file, "--data-format=LEI16@24000"], { input, signal });
    return await readFile(file);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
