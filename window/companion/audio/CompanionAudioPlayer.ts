import { SPEECH_SAMPLE_RATE } from "../../../contract";
import { decodePcm16 } from "../../voice";

const LEAD_SECONDS = 0.02;
const FADE_SECONDS = 0.08;

/** Plays speech while it streams in. Each chunk is scheduled on the audio clock directly after the last. */
export class CompanionAudioPlayer {
  /** created with the first sound, because a typed conversation needs none */
  private output?: { context: AudioContext; gain: GainNode; analyser: AnalyserNode };
  private readonly sources = new Set<AudioBufferSourceNode>();
  private readonly wave = new Float32Array(1024);
  private nextStart = 0;
  private responseId?: string;
  private cancelledId?: string;
  private isDisposed = false;

  /** Returns false for a chunk that is dropped. */
  enqueue(audio: string, responseId: string): boolean {
    const samples = decodePcm16(audio);
    if (this.isDisposed || responseId === this.cancelledId || samples.length === 0) return false;
    this.responseId = responseId;
    this.output ??= openOutput();
    const { context, gain } = this.output;
    if (context.state === "suspended") context.resume().catch(() => {});
    const buffer = context.createBuffer(1, samples.length, SPEECH_SAMPLE_RATE);
    buffer.copyToChannel(
      Float32Array.from(samples, (sample) => sample / (sample < 0 ? 32_768 : 32_767)),
      0,
    );
    const source = new AudioBufferSourceNode(context, { buffer });
    source.connect(gain);
    source.onended = () => this.sources.delete(source);
    const start = Math.max(context.currentTime + LEAD_SECONDS, this.nextStart);
    source.start(start);
    this.nextStart = start + buffer.duration;
    this.sources.add(source);
    return true;
  }

  /** Fades the current answer out and drops its remaining chunks. */
  cancel(): void {
    this.cancelledId = this.responseId;
    if (!this.output || this.isDisposed) return;
    const now = this.output.context.currentTime;
    const { gain } = this.output.gain;
    gain.cancelScheduledValues(now).setValueAtTime(gain.value, now);
    gain.linearRampToValueAtTime(0, now + FADE_SECONDS).setValueAtTime(1, now + FADE_SECONDS + 0.001);
    for (const source of this.sources) source.stop(now + FADE_SECONDS);
    this.sources.clear();
    this.nextStart = now;
  }

  /** Before the first click, browsers play no audio. Such audio never ends, so it doesn't count as playing. */
  isPlaying = (): boolean => this.sources.size > 0 && this.output?.context.state === "running";

  /** The current volume, as root mean square. */
  level(): number {
    if (!this.isPlaying()) return 0;
    this.output?.analyser.getFloatTimeDomainData(this.wave);
    return Math.sqrt(this.wave.reduce((sum, sample) => sum + sample * sample, 0) / this.wave.length);
  }

  dispose(): void {
    if (this.isDisposed) return;
    this.isDisposed = true;
    this.sources.clear();
    this.output?.context.close().catch(() => {});
  }
}

function openOutput() {
  const context = new AudioContext({ sampleRate: SPEECH_SAMPLE_RATE });
  const gain = new GainNode(context);
  const analyser = new AnalyserNode(context, { fftSize: 1024, smoothingTimeConstant: 0.8 });
  gain.connect(analyser).connect(context.destination);
  return { context, gain, analyser };
}
