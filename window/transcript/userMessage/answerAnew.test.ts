// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { buildPreset } from "../../catalogue";
import { chatStore } from "../../chat";
import { useGlobalStore } from "../../core";
import { orchestrationService } from "../../engine";
import { resendUserMessage } from "./answerAnew";

// Text and images are both empty, so the file alone must get the message past the check for empty
// messages in resendUserMessage.
it("sends a message again that consists only of a file", async () => {
  const model = { id: "m", name: "practice" };
  const provider = {
    id: "p",
    name: "P",
    apiEndpoint: "https://models.example",
    apiKey: "k",
    models: [model],
  };
  // A turn needs a current path and a preset whose model is found at a known provider. Without
  // these three steps the function would return before sending.
  useGlobalStore.setState({ providers: [provider] });
  chatStore.getState().setCurrentPath("/p");
  chatStore.getState().updateChatState({ mainModelPreset: buildPreset(provider, model) }, "chat");
  // The spy keeps a real run from starting. It has to return a promise, because the caller
  // attaches a catch to it.
  const answer = vi.spyOn(orchestrationService, "handleUserMessage").mockResolvedValue("run");
  const fileAttachments = [{ name: "plan.pdf", fileType: "application/pdf", fileSize: 1 }];
  const message = { text: "", images: [], fileAttachments };
  // The empty object from mayReplace means "go on"; undefined would count as a cancel and nothing
  // would be sent.
  await resendUserMessage(
    "chat",
    "message",
    message,
    async () => ({}),
    () => false,
  );
  expect(answer).toHaveBeenCalledWith(expect.objectContaining({ fileAttachments }));
});
