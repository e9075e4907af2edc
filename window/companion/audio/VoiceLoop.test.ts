// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { openMicrophone } from "../../voice";
import { VoiceLoop } from "./VoiceLoop";

// Keeps the real PCM code, so chunks are decoded as usual, and replaces just the microphone and
// the dictation state.
vi.mock("../../voice", async () => ({
  ...(await import("../../voice/capture/pcm16")),
  openMicrophone: vi.fn(),
  useDictationStore: { getState: () => ({ isListening: false }) },
}));

/**
 * Eight 16-bit samples: read low byte first, 00 20 is 0x2000 = 8192, a quarter of full scale.
 */
const LOUD = btoa("\x00\x20".repeat(8));
const forceCommit = vi.fn();
const loop = () =>
  new VoiceLoop({
    getAgentSpeakStartedAt: () => 0,
    getLivePartial: () => "",
    forwardChunk() {},
    forceCommit,
    cancelResponse() {},
    speculate() {},
    cancelSpeculation() {},
    onTurnModeChange() {},
  });
const microphone = { frequencies: () => new Uint8Array(), isLive: () => true, close: vi.fn() };

// The mocks are shared by the tests, which assert exact call counts.
beforeEach(() => vi.resetAllMocks());

it("gives up a microphone that is lost as soon as it opens, and says so", async () => {
  vi.mocked(openMicrophone).mockImplementation(async ({ onLost }) => {
    // Reports the loss before the caller has received the microphone. Each of the three that open
    // must still be closed, with a single failure reported at the end.
    onLost?.();
    return microphone;
  });
  const onFailure = vi.fn();
  await loop().listen(onFailure);
  await vi.waitFor(() => expect(microphone.close).toHaveBeenCalledTimes(3));
  expect(onFailure).toHaveBeenCalledOnce();
  expect(openMicrophone).toHaveBeenCalledTimes(3);
});

it("commits a half-spoken sentence when its microphone goes and no other opens", async () => {
  // The first attempt succeeds and later ones reject, so no replacement can be found.
  vi.mocked(openMicrophone).mockResolvedValueOnce(microphone).mockRejectedValue(new Error("none left"));
  const onFailure = vi.fn();
  const voice = loop();
  await voice.listen(onFailure);
  // These are the callbacks that the loop itself passed in, so the test can play the microphone's
  // part.
  const [{ onChunk, onLost }] = vi.mocked(openMicrophone).mock.calls[0];
  voice.giveTurnToUser();
  onChunk(LOUD);
  onLost?.();
  await vi.waitFor(() => expect(onFailure).toHaveBeenCalledOnce());
  expect(forceCommit).toHaveBeenCalledOnce();
});
