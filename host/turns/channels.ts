import { ignore, refuse } from "../refuse";

export const turnsChannels = () => ({
  requests: refuse("This part of Vantre", [
    "chat:prepare-turn",
    "chat:release-turn",
    "chat:is-generating",
    "remote-session:cancel-queued",
    "remote-session:send-queued-now",
    "remote-session:move-queued-next",
    "workflow:cancelled",
  ]),
  messages: ignore(["remote-session:watch", "remote-session:unwatch", "remote-session:permission-response"]),
});
