import { SPEECH_SAMPLE_RATE } from "../../../contract";
import voiceCaptureWorkletUrl from "./voiceCaptureProcessor?worker&url";

export interface Microphone {
  /** how loud each of 128 frequencies is, from 0 to 255 */
  frequencies(): Uint8Array;
  /** false once the device was unplugged or the permission revoked */
  isLive(): boolean;
  close(): void;
}

interface MicrophoneOptions {
  /** gets 4096 samples of the audio context at a time, as base64 of 16-bit PCM at 24 kHz */
  onChunk(chunk: string): void;
  /** called when the device is unplugged or the permission is revoked, even while the microphone is being opened */
  onLost?(): void;
  /** the sample rate of the audio context, which determines the length of a chunk; by default the device's own */
  sampleRate?: number;
}

/** Opens the microphone. If this fails, everything is closed again. */
export async function openMicrophone({
  onChunk,
  onLost,
  sampleRate,
}: MicrophoneOptions): Promise<Microphone> {
  const asked = navigator.mediaDevices.getUserMedia({
    audio: {
      sampleRate: SPEECH_SAMPLE_RATE,
      channelCount: 1,
      echoCancellation: true,
      noiseSuppression: true,
      autoGainControl: true,
    },
  });
  asked.then(
    (stream) => {
      for (const track of stream.getTracks()) {
        track.onended = () => onLost?.();
        if (track.readyState === "ended") onLost?.();
      }
    },
    () => {},
  );
  let context: AudioContext | undefined;
  let node: AudioWorkletNode | undefined;
  function close(): void {
    if (node) node.port.onmessage = null;
    node?.disconnect();
    asked.then(stopTracks, () => {});
    context?.close().catch(() => {});
  }

  try {
    const opened = new AudioContext({ sampleRate });
    context = opened;
    // Done at the same time, because the user is already speaking.
    const [stream] = await Promise.all([asked, loadWorklet(opened)]);
    opened.onstatechange = () => resume(opened);
    resume(opened);
    const analyser = new AnalyserNode(opened, { fftSize: 256 });
    node = new AudioWorkletNode(opened, "voice-capture-processor", { numberOfOutputs: 0 });
    node.port.onmessage = ({ data }) => onChunk(data);
    opened.createMediaStreamSource(stream).connect(analyser).connect(node);
    return {
      frequencies() {
        const bins = new Uint8Array(analyser.frequencyBinCount);
        analyser.getByteFrequencyData(bins);
        return bins;
      },
      isLive: () => stream.active,
      close,
    };
  } catch (error) {
    close();
    throw error;
  }
}

export function resume(context: AudioContext): void {
  if (context.state === "suspended") context.resume().catch(() => {});
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Loaded from its own address, because the content security policy forbids scripts from memory. */
async function loadWorklet(context: AudioContext): Promise<void> {
  try {
    await context.audioWorklet.addModule(voiceCaptureWorkletUrl);
  } catch (error) {
    const { ok, status } = await fetch(voiceCaptureWorkletUrl);
    throw ok ? error : new Error(`Failed to fetch voice-capture worklet: ${status}`);
  }
}
