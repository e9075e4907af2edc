// What the rooms are given in place of features that this window doesn't have yet. Each block goes when its
// feature comes, and the file with the last of them.
import type { ChatNeeds } from "../chat";
import type { ComposerNeeds } from "../composer";
import type { CoreNeeds } from "../core";
import type { TranscriptNeeds } from "../transcript";

type Needs = Partial<ChatNeeds & ComposerNeeds & CoreNeeds & TranscriptNeeds> & Record<string, unknown>;

const Nothing = () => null;

const companion = {
  setCompanionResponseMode: () => {},
  retireCompanionCorner: () => {},
  VoiceContextTracker: Nothing,
  VantreChatCornerLogo: Nothing,
} satisfies Needs;

export const unbuilt = {
  ...companion,
};
