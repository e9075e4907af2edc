/*
 * Lists what the host's voice code can be given. A function takes just the part it needs with
 * `Pick`, as `profileChannels` does with four of the members, so its caller can pass a smaller
 * object.
 */
import type { OpenChats } from "../chats/openChats";
import type { HostModels } from "../models/hostModels";
import type { CallModel } from "../models/modelCall";
import type { Settings } from "../settings/openSettings";
import type { Vault } from "../settings/openVault";
import type { KnownProjects } from "../storage/knownProjects";
import type { Windows } from "../windows/windows";
import type { Profile } from "./profile/openProfile";
import type { Speech } from "./speech/createSpeech";

export interface VoiceServices {
  docsDir: string;
  windows: Windows;
  settings: Settings;
  vault: Vault;
  chats: OpenChats;
  known: KnownProjects;
  callModel: CallModel;
  hostModels: HostModels;
  speech: Speech;
  profile: Profile;
}
